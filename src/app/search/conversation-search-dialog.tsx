/*
 * Draws the palette that searches conversations, or lists recent ones while the field is blank.
 * What the user enters is kept in typed at once and reaches text after a pause; text decides
 * between the two lists and drives the search. Choosing a conversation closes the palette and then
 * navigates.
 */
import { MessageSquare, Plus, Search } from "lucide-react";
import { type ReactNode, useState } from "react";
import { useTranslation } from "react-i18next";
import type { Conversation } from "#service-api/conversations.ts";
import { useConversationSearch, useRecentConversations } from "#service-client/queries/conversations.ts";
import { Button } from "#ui/button.tsx";
import { CommandPalette, CommandRow } from "#ui/command-palette.tsx";
import { EmptyState } from "#ui/empty-state.tsx";
import { Spinner } from "#ui/spinner.tsx";
import { LoadFailure } from "../empty-list.tsx";
import { useDebouncedValue } from "./debounced-value.ts";
import { EditedTimeLabel } from "./edited-time-label.tsx";

const TYPING_PAUSE_MS = 250;
const RECENT_COUNT = 10;
/** Chosen by the row that is no conversation. */
const LOAD_MORE = "__load_more__";

interface ConversationSearchDialogProps {
  open: boolean;
  onOpenChange(open: boolean): void;
  onNavigate(id: string): void;
  onNewConversation(): void;
}

/** Finds a conversation by its name or by what was said in it. */
export function ConversationSearchDialog(props: ConversationSearchDialogProps) {
  // Every opening begins with an empty field; the closing one keeps what it shows while it fades out.
  const [{ isOpen, opening }, setOpening] = useState({ isOpen: false, opening: 0 });
  // Setting state while rendering makes React render again at once, before the palette is drawn,
  // and the comparison ends the loop. The counter goes from 0 to 1 on opening, stays 1 on closing
  // and becomes 2 on the next opening; each new number is a new key, which drops the old palette's
  // state.
  if (props.open !== isOpen) {
    setOpening({ isOpen: props.open, opening: props.open ? opening + 1 : opening });
  }
  return <SearchPalette key={opening} {...props} />;
}

function SearchPalette({ open, onOpenChange, onNavigate, onNewConversation }: ConversationSearchDialogProps) {
  const { t } = useTranslation("agent");
  const [typed, setTyped] = useState("");
  const text = useDebouncedValue(typed, TYPING_PAUSE_MS);
  // Follows the delayed text, so the recent rows stay until the pause is over. Blanks alone do not
  // count as a search.
  const isSearching = text.trim() !== "";
  const search = useConversationSearch(text, open);
  const recent = useRecentConversations(RECENT_COUNT, open && !isSearching);

  function choose(action: () => void) {
    onOpenChange(false);
    action();
  }

  function rows(conversations: readonly Conversation[]): ReactNode {
    return conversations.map((conversation) => (
      <CommandRow
        key={conversation.id}
        value={conversation.id}
        icon={MessageSquare}
        end={<EditedTimeLabel record={conversation} />}
        onSelect={() => choose(() => onNavigate(conversation.id))}
      >
        {conversation.name}
      </CommandRow>
    ));
  }

  // isLoadingError stands for a failure before any page arrived, so a later page that fails leaves
  // the rows found so far. An empty list counts as no result only once fetching has ended.
  function results(): ReactNode {
    if (search.isLoadingError) return <LoadFailure query={search} className="py-10" />;
    const found = search.data?.pages.flatMap((page) => page.items) ?? [];
    if (found.length === 0) {
      return search.isFetching ? (
        <Waiting />
      ) : (
        <EmptyState icon={Search} title={t("project.noResults")} className="py-10" />
      );
    }
    // The last row calls fetchNextPage directly rather than through choose, so the palette stays
    // open while the list grows.
    return (
      <>
        {rows(found)}
        {search.hasNextPage && (
          <CommandRow
            value={LOAD_MORE}
            className="text-muted-foreground"
            onSelect={() => search.fetchNextPage()}
          >
            {t("common.loadMore")}
          </CommandRow>
        )}
      </>
    );
  }

  // Failure is checked first, because a failed first load has no data either and would go on
  // showing the spinner.
  function recentConversations(): ReactNode {
    if (recent.isLoadingError) return <LoadFailure query={recent} className="py-10" />;
    if (!recent.data) return <Waiting />;
    if (recent.data.items.length > 0) return rows(recent.data.items);
    return (
      <EmptyState icon={MessageSquare} title={t("project.emptyCreateHint")} className="py-10">
        <Button size="sm" icon={Plus} onClick={() => choose(onNewConversation)}>
          {t("project.emptyCreateAction")}
        </Button>
      </EmptyState>
    );
  }

  // pending covers three gaps: the typing pause, a first load, and earlier rows that stand in
  // until those for the new text arrive.
  return (
    <CommandPalette
      open={open}
      onOpenChange={onOpenChange}
      label={t("project.searchPlaceholder")}
      placeholder={t("project.searchPlaceholder")}
      query={typed}
      onQueryChange={setTyped}
      pending={typed !== text || search.isLoading || search.isPlaceholderData}
      className="w-[60rem]"
    >
      {isSearching ? results() : recentConversations()}
    </CommandPalette>
  );
}

function Waiting() {
  const { t } = useTranslation("agent");
  return (
    <div className="grid place-items-center py-10">
      <Spinner size={20} label={t("common.loading")} />
    </div>
  );
}
