import { ServiceFailure } from "#harness-contract/failures.ts";
import type { PendingQueueItem } from "#service-api/conversations.ts";
import type { TurnStore } from "./store.ts";

export interface MessageQueueOptions {
  conversation: { number: number };
  store: TurnStore;
  onChange(items: PendingQueueItem[]): void;
}

/** What the user has written ahead while the agent was at work, in the order in which it is to be said. */
export class MessageQueue {
  readonly #options: MessageQueueOptions;
  /** Ids of what the agent is being told at this moment. It stays in sight until the agent has heard it. */
  readonly #onTheirWay = new Set<string>();

  constructor(options: MessageQueueOptions) {
    this.#options = options;
  }

  get items(): PendingQueueItem[] {
    const { conversation, store } = this.#options;
    return store.queued(conversation.number);
  }

  get next(): PendingQueueItem | undefined {
    return this.items.find(({ id }) => !this.#onTheirWay.has(id));
  }

  add(message: PendingQueueItem): void {
    const { conversation, store } = this.#options;
    store.queue(conversation.number, message);
    this.tell();
  }

  withdraw(id: string): void {
    this.#options.store.unqueue(this.#find(id).id);
    this.tell();
  }

  /** Nobody else gets the item while this goes on. */
  async deliver<T>(id: string, deliver: (item: PendingQueueItem) => Promise<T>): Promise<T> {
    const item = this.#find(id);
    this.#onTheirWay.add(id);
    try {
      return await deliver(item);
    } finally {
      this.#onTheirWay.delete(id);
    }
  }

  /** Whoever takes an item out of the store calls it afterwards. */
  tell(): void {
    this.#options.onChange(this.items);
  }

  #find(id: string): PendingQueueItem {
    const item = this.items.find((one) => one.id === id);
    if (!item || this.#onTheirWay.has(id)) {
      throw new ServiceFailure(404, "This message is no longer waiting.", { code: "message_not_waiting" });
    }
    return item;
  }
}
