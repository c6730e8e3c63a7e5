import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { LinkButton } from "@client/ui/buttons/buttons";
import { menuFlags } from "../format-events";
import { Tool } from "./Tool";

export function ClipboardButtons({ noStash }: { readonly noStash?: boolean }) {
  const { text } = useApp();
  const isMacro = useQuery(":selection/macro?");
  const length = useQuery(":tfm/length");
  const hasText = useQuery(":tfm/has-text?");
  const mayWrite = useQuery(":write-access?");
  const isBoardShown = useQuery(":ui/toggled?", ":outline/board?");
  const disabled = !isMacro && !(hasText && length);
  const copyParagraphs = (cuts: boolean) =>
    event(":clipboard/copy-paragraphs", { "cut?": cuts, "system-clipboard?": true });
  return (
    <>
      <Tool
        icon=":format/copy"
        label={text("copy", "Copy")}
        shortcut={{ key: "c", "mod?": true }}
        disabled={disabled}
        onClick={isMacro ? copyParagraphs(false) : () => document.execCommand("copy")}
      />
      {isMacro && mayWrite && (
        <Tool
          icon=":format/cut"
          label={text("cut", "Cut")}
          shortcut={{ key: "x", "mod?": true }}
          onClick={copyParagraphs(true)}
        />
      )}
      {mayWrite && !noStash && !isBoardShown && (
        <Tool
          icon=":phosphor/stack-plus"
          label={text("stash", "Stash")}
          disabled={disabled}
          onClick={event(":stash/selection")}
        />
      )}
    </>
  );
}

/** Whether there are revision marks to set, hide or revert. */
export function useHasMarks(): boolean {
  const isReverting = useQuery(":revert-mode?");
  const isMerging = useQuery(":merge/view?");
  return Boolean(useQuery(":edited-draft")?.["tracking-base-id"] || isReverting || isMerging);
}

export function MarksButton({ ref }: { readonly ref?: React.Ref<HTMLButtonElement> }) {
  const { text } = useApp();
  const isOpen = Boolean(useQuery(":ui/toggled?", menuFlags.marks));
  const isReverting = useQuery(":revert-mode?");
  return (
    <Tool
      ref={ref}
      icon={useQuery(":plumetta?") ? ":arrow/counter-clockwise" : ":format/footnote"}
      label={
        isReverting
          ? text("format/revert-mode", "Revert mode")
          : text("format/revision-marks", "Revision marks")
      }
      active={isOpen}
      aria-expanded={isOpen}
      onClick={event(":ui/toggle", { flag: menuFlags.marks })}
    />
  );
}

export function MarksMenu() {
  const { text } = useApp();
  const tfm = useQuery(":tfm");
  const isMobile = useQuery(":system/ios?");
  const isPartlySelected = tfm?.["marks-selected?"] && !tfm["all-marks-selected?"];
  const paragraph = useQuery(":paragraph-raw", tfm?.["paragraph-id"] ?? "");
  // The record is written for selections only; a bare caret has moved on since.
  const isChanged = tfm?.["macro?"]
    ? tfm["changed?"]
    : paragraph?.["edited?"] || paragraph?.ins || paragraph?.del;
  const mayHide = useQuery(":write-access?") && isChanged;
  const back = isMobile && (
    <LinkButton onClick={event(":ui/toggle-off", { flag: menuFlags.marks })}>
      {text("back", "Back")}
    </LinkButton>
  );
  const isReverting = useQuery(":revert-mode?");
  if (useQuery(":merge/view?"))
    return (
      <div className="format-words">
        <LinkButton
          disabled={!mayHide || Boolean(tfm?.["macro?"] || paragraph?.ins)}
          onClick={event(":merge/revert-selected-changes")}
        >
          {text("format/revert-changes", "Revert Changes")}
        </LinkButton>
        {back}
      </div>
    );
  if (isReverting)
    return (
      <div className="format-words">
        <LinkButton disabled={!isChanged} onClick={event(":revert-mode/revert-selected")}>
          {tfm?.["macro?"]
            ? text("format/revert-paragraphs", "Revert paragraphs' changes")
            : text("format/revert-paragraph", "Revert paragraph's changes")}
        </LinkButton>
        {back}
      </div>
    );
  return (
    <div className="format-words">
      <LinkButton onClick={event(":selection/mark-revised")}>
        {text("format/mark-revised", "Mark revised")}
      </LinkButton>
      {(!isMobile || isPartlySelected) && (
        <LinkButton
          disabled={!mayHide || tfm?.["macro?"] || tfm?.["ins-only?"]}
          onClick={event(":selection/hide-marks")}
        >
          {text("format/hide-selected", "Hide selected marks")}
        </LinkButton>
      )}
      <LinkButton disabled={!mayHide} onClick={event(":selection/hide-all-marks")}>
        {text("format/hide-all", "Hide all marks in paragraph")}
      </LinkButton>
      {back}
    </div>
  );
}

const paragraphTools = {
  image: { id: ":images/add", icon: ":elements/image", key: "format/add-image", label: "Add Image" },
  footnote: {
    id: ":footnotes/request",
    icon: ":format/footnote",
    key: "insert-footnote",
    label: "Insert footnote",
  },
} as const;

/** Adds something at the caret. */
export function InsertButton({ what }: { readonly what: keyof typeof paragraphTools }) {
  const { text } = useApp();
  const { id, icon, key, label } = paragraphTools[what];
  return (
    <Tool icon={icon} label={text(key, label)} disabled={!useQuery(":tfm/has-text?")} onClick={event(id)} />
  );
}

/** Whoever can't begin a comment here is offered none. Until the comments' code has come nobody knows. */
export const useMayComment = (): boolean => useQuery(":comments/takes-new?") !== false;

export function CommentButton() {
  const { text } = useApp();
  return (
    <Tool
      icon=":format/comment"
      label={text("format/add-comment", "Add comment")}
      shortcut=":format/comment"
      disabled={!useQuery(":tfm/has-text?")}
      onClick={event(":comments/start-focused", { "from-menu?": true })}
    />
  );
}
