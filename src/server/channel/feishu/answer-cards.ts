import { randomUUID } from "node:crypto";
import { setTimeout as pause } from "node:timers/promises";
import type { ChatAnswer } from "../chat-platform.ts";
import { type FeishuApi, FeishuRefusal } from "./api.ts";
import { answerCard } from "./cards.ts";
import { piecesOfMarkdown } from "./markdown.ts";

/** A message takes five changes a second; more than one can't be read. */
const UPDATE_EVERY_MS = 1000;

interface Card {
  /** By which the platform knows a message that is sent again. */
  key: string;
  id?: string;
  shown?: string;
}

/** An answer as it grows, in one card or, when it is long, in several. */
export class AnswerCards implements ChatAnswer {
  readonly #api: FeishuApi;
  readonly #messageId: string;
  readonly #insist: (call: () => Promise<void>) => Promise<void>;
  readonly #cards: Card[] = [];
  readonly #lastWords = Promise.withResolvers<void>();
  #wanted = { text: "", isFinished: false };
  #drawing: Promise<void> | undefined;

  /** `insist` calls until it has gone well, or never will. */
  constructor(api: FeishuApi, messageId: string, insist: (call: () => Promise<void>) => Promise<void>) {
    this.#api = api;
    this.#messageId = messageId;
    this.#insist = insist;
  }

  show(text: string): void {
    this.#wanted = { text, isFinished: false };
    this.#drawing ??= this.#drawLatest();
  }

  async finish(text: string): Promise<void> {
    this.#wanted = { text, isFinished: true };
    this.#lastWords.resolve();
    if (this.#drawing) await this.#drawing;
    await this.#insist(() => this.#draw());
  }

  async #drawLatest(): Promise<void> {
    for (let drawn: object | undefined; drawn !== this.#wanted && !this.#wanted.isFinished; ) {
      drawn = this.#wanted;
      // What doesn't arrive now arrives with the next words, at the latest with the last.
      await this.#draw().catch(() => {});
      await Promise.race([pause(UPDATE_EVERY_MS), this.#lastWords.promise]);
    }
    this.#drawing = undefined;
  }

  async #draw(): Promise<void> {
    const { text, isFinished } = this.#wanted;
    const pieces = piecesOfMarkdown(text);
    for (const [index, piece] of pieces.entries()) {
      const isWhole = isFinished || index < pieces.length - 1;
      this.#cards[index] ??= { key: randomUUID() };
      await this.#drawCard(this.#cards[index], piece, isWhole);
    }
  }

  async #drawCard(card: Card, piece: string, isWhole: boolean): Promise<void> {
    const content = answerCard(piece, isWhole);
    const wanted = JSON.stringify(content);
    if (card.shown === wanted) return;
    try {
      if (card.id) await this.#api.updateCard(card.id, content);
      else card.id = await this.#api.reply(this.#messageId, "interactive", content, card.key);
    } catch (error) {
      // Cards have limits of their own, such as the number of tables. Plain words always fit.
      if (!(error instanceof FeishuRefusal) || !isWhole) throw error;
      await this.#api.reply(this.#messageId, "text", { text: piece }, `${card.key}-text`);
    }
    card.shown = wanted;
  }
}
