/*
 * Draws a chip of the prompt field as one of two transcript chips, picked by its look, and hands
 * it the field's selection state and a way to remove its node.
 */
import { useLexicalComposerContext } from "@lexical/react/LexicalComposerContext";
import { useLexicalNodeSelection } from "@lexical/react/useLexicalNodeSelection";
import { $getNodeByKey, type NodeKey } from "lexical";
import { MentionChip, SlashCommandChip } from "../../transcript/message-chips.tsx";

export type ChipLook = "command" | "mention";

/** A chip as it stands in the field, where it can be chosen and removed. */
export function EditorChip({ nodeKey, look, label }: { nodeKey: NodeKey; look: ChipLook; label: string }) {
  const [editor] = useLexicalComposerContext();
  const [selected] = useLexicalNodeSelection(nodeKey);
  // The node is looked up by its key when removal is asked for, so a chip that is already gone is
  // passed over.
  const handling = { selected, onRemove: () => editor.update(() => $getNodeByKey(nodeKey)?.remove()) };
  return look === "command" ? (
    <SlashCommandChip name={label} {...handling} />
  ) : (
    <MentionChip {...handling}>{label}</MentionChip>
  );
}
