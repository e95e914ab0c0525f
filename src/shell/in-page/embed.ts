import type { EmbeddedPage, EmbeddedPageEvent, PreloadShell } from "../port.ts";

/** The channel between an embedded page's element and the host. */
export const EMBED_CHANNEL = "shell:embedded-page";

export type EmbedCommand = "load" | "back" | "forward" | "reload" | "forget";

/**
 * Makes the function with which a page embeds others. Sent into the page as text, so it can use nothing from outside its
 * own body. The host finds an element by its number in `elements`.
 */
export function makeEmbed(
  shell: Pick<PreloadShell, "send" | "on">,
  channel: string,
  elements: Map<number, Element>,
): PreloadShell["embed"] {
  let lastId = 0;
  return (element, onEvent): EmbeddedPage => {
    const id = ++lastId;
    elements.set(id, element);
    const stopListening = shell.on(channel, (about: number, event: EmbeddedPageEvent) => {
      if (about === id) onEvent(event);
    });
    const command = (name: EmbedCommand) => () => shell.send(channel, id, name);
    return {
      load: (url) => shell.send(channel, id, "load", url),
      back: command("back"),
      forward: command("forward"),
      reload: command("reload"),
      forget() {
        stopListening();
        elements.delete(id);
        shell.send(channel, id, "forget");
      },
    };
  };
}
