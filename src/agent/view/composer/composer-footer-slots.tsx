import { Fragment } from "react";
import { pluginUiRegistry } from "#plugin-ui/registry.ts";

/** What plug-ins add to the composer. From the first that wants to stand at the end, all others do. */
export function ComposerFooterSlots({ conversationId }: { conversationId?: string }) {
  const slots = pluginUiRegistry.list("composerSlot");
  const firstAtEnd = slots.find(({ align }) => align === "end");
  return slots.map((slot) => (
    <Fragment key={slot.pluginId}>
      {slot === firstAtEnd && <span className="flex-1" />}
      <slot.Component conversationId={conversationId} />
    </Fragment>
  ));
}
