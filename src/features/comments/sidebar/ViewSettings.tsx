import type { AppEvent } from "@client/core/loop/events";
import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { IconButton } from "@client/ui/buttons/IconButton";
import { Icon } from "@client/ui/icons/Icon";
import { Autocompleter } from "@client/ui/inputs/Autocompleter";
import { Switch } from "@client/ui/inputs/Switch";
import { useInstanceId } from "@client/ui/instance";
import { MenuButton } from "@client/ui/overlays/MenuButton";
import { useClose, useOpen } from "@client/ui/overlays/open-flag";
import { Select } from "@client/ui/pickers/Select";
import { useAnswers } from "@client/ui/use-answers";
import { type ReactNode, useId } from "react";
import { AccountList } from "../composer/AccountList";
import { sortFieldOf } from "../index/filter";
import type { CommentFilter, SortField, TagChoice } from "../state";
import { TagChip, useScriptTags } from "../tags/TagChips";
import { AccountName } from "../thread/parts";

type ChooserProps = { readonly label: string; readonly list: (close: () => void) => ReactNode };

/** A button like a select, with a list that can be searched. */
function Chooser({ label, list }: ChooserProps) {
  const { dispatch } = useApp();
  const flag = [":comments/chooser", useInstanceId()];
  const close = useClose(flag);
  const trigger = (
    <button
      type="button"
      className="select-trigger f7 bg-ui-off"
      aria-haspopup="listbox"
      aria-expanded={useOpen(flag)}
      onClick={() => dispatch(event(":ui/toggle-on", { flag }))}
    >
      {label}
      <Icon icon=":caret/down" size={12} color=":muted" />
    </button>
  );
  return (
    <MenuButton
      button={trigger}
      popoverFlag={flag}
      anchorCorner="bottom left"
      menuCorner="top left"
      autoFlip
      rawElement={list(close)}
    />
  );
}

function Chosen({ clearing, children }: { readonly clearing: CommentFilter; readonly children: ReactNode }) {
  const { text } = useApp();
  return (
    <span className="flex-c gap1 minw-0 text-text">
      {children}
      <IconButton
        icon=":ui/close"
        size={12}
        small
        aria-label={text("clear", "Clear")}
        onClick={event(":comments/filter", clearing)}
      />
    </span>
  );
}

function WriterList({ close }: { readonly close: () => void }) {
  const { dispatch } = useApp();
  const listed = useAnswers(":comments/record", useQuery(":comments/sidebar-ids") ?? []);
  return (
    <AccountList
      accountIds={[...new Set(listed.flatMap((comment) => comment?.["account-id"] ?? []))]}
      isSorted
      onSelect={(id) => dispatch(event(":comments/filter", { "account-id": id }))}
      onDismiss={close}
    />
  );
}

function TagList({ close }: { readonly close: () => void }) {
  const { dispatch, text } = useApp();
  const untagged = { id: "untagged", label: text("comments/untagged", "Untagged"), untagged: true };
  const choices: readonly TagChoice[] = [...useScriptTags(), untagged];
  return (
    <Autocompleter
      choices={choices}
      itemPath=":label"
      pluralNoun={text("comments/tags-noun", "tags")}
      single
      onSelect={(tag) => dispatch(event(":comments/filter", { tag }))}
      onDismiss={close}
    />
  );
}

function SwitchRow({
  label,
  on,
  flip,
}: {
  readonly label: string;
  readonly on: boolean | undefined;
  readonly flip: AppEvent;
}) {
  const { dispatch } = useApp();
  const id = useId();
  return (
    <div>
      <label htmlFor={id}>{label}</label>
      <Switch id={id} on={Boolean(on)} onClick={() => dispatch(flip)} />
    </div>
  );
}

function SortRow() {
  const { text } = useApp();
  const current = sortFieldOf(useQuery(":comments/settings")?.["sort-field"]);
  const hasPages = !useQuery(":plumetta?");
  const entry = (value: SortField, label: string) => ({
    value,
    label,
    "on-click": event(":comments/change-settings", { field: ":sort-field", value }),
  });
  const entries = [
    entry(":last-reply-at", text("last-reply", "Last reply")),
    entry(":inserted-at", text("date", "Date")),
    entry(":page", hasPages ? text("page", "Page") : text("comments/text-order", "Order in the text")),
  ];
  const label = text("sidebar.comments/sort", "Sort");
  return (
    <div>
      {label}
      <Select entries={entries} activeValue={current} align=":right" aria-label={label} />
    </div>
  );
}

export function ViewSettings() {
  const { text } = useApp();
  const { "account-id": accountId, tag, ...filter } = useQuery(":comments/filter") ?? {};
  const hidesDeleted = Boolean(useQuery(":comments/settings")?.["hide-deleted-ps?"]);
  const currentTag = useScriptTags().find(({ id }) => id === tag?.id) ?? tag;
  return (
    <div className="comment-view-settings">
      <div>
        {text("comments/written-by", "Written by")}
        {accountId ? (
          <Chosen clearing={{ "account-id": null }}>
            <span className="truncate">
              <AccountName id={accountId} />
            </span>
          </Chosen>
        ) : (
          <Chooser
            label={text("comments/all-accounts", "All accounts")}
            list={(close) => <WriterList close={close} />}
          />
        )}
      </div>
      <div>
        {text("sidebar.comments/tag", "Tag")}
        {currentTag ? (
          <Chosen clearing={{ tag: null }}>
            <TagChip tag={currentTag} />
          </Chosen>
        ) : (
          <Chooser
            label={text("comments/all-tags", "All tags")}
            list={(close) => <TagList close={close} />}
          />
        )}
      </div>
      <SwitchRow
        label={text("comments/only-mentioning-me", "Only mentioning me")}
        on={filter["mentioning-me?"]}
        flip={event(":comments/toggle-mentioning-me")}
      />
      <SwitchRow
        label={text("comments/show-resolved", "Show resolved")}
        on={filter["show-resolved?"]}
        flip={event(":comments/toggle-resolved")}
      />
      <SwitchRow
        label={text("comments/show-deleted", "Show comments in deleted text")}
        on={!hidesDeleted}
        flip={event(":comments/change-settings", { field: ":hide-deleted-ps?", value: !hidesDeleted })}
      />
      <SortRow />
    </div>
  );
}
