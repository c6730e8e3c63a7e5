import { command } from "@client/core/loop/commands";
import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import {
  commentFieldId,
  commentInputKeyHandler,
  commentTextChangeHandler,
} from "@client/richtext/editor/input-handlers";
import { RichTextField } from "@client/richtext/RichTextField";
import { isTypedNumber, useTypedPast } from "@client/richtext/typed-past";
import { IconButton } from "@client/ui/buttons/IconButton";
import { Autocompleter } from "@client/ui/inputs/Autocompleter";
import type { AnchorReference } from "@client/ui/overlays/Popover";
import { Popover } from "@client/ui/overlays/Popover";
import { equal } from "@model/data";
import type { ParagraphId, RichText } from "@model/document/rich-text";
import { assistantAccountId } from "@model/product/assistant";
import { useLayoutEffect, useRef } from "react";
import type { InputPath, Picker } from "../state";
import { useScriptTags } from "../tags/TagChips";
import { AccountList } from "./AccountList";

export type ComposerProps = {
  readonly inputPath: InputPath;
  readonly content: RichText;
  /** An existing comment is changed: a mention would tell nobody. */
  readonly isEdit?: boolean;
  /** No mentions, tags or references. */
  readonly isPlain?: boolean;
  readonly enterSubmits?: boolean;
  readonly takesFocus?: boolean;
  /** The lists open above the field. */
  readonly pickersAbove?: boolean;
  readonly onChange: (content: RichText) => void;
  readonly onSubmit: () => void;
  readonly onCancel: () => void;
};

type ListProps = { readonly at: Pick<Picker, "input-path" | "offset">; readonly above: boolean | undefined };

function MentionList({ at, above }: ListProps) {
  const { dispatch } = useApp();
  const ownId = useQuery(":current-account")?.id;
  const others = (useQuery(":current-draft/collab-accounts") ?? []).filter((id) => id !== ownId);
  const ids = useQuery(":ai/enabled?") ? [...others, assistantAccountId] : others;
  return (
    <AccountList
      accountIds={ids}
      above={above}
      onSelect={(id) => dispatch(event(":comments/mention", { ...at, "account-id": id }))}
      onDismiss={() => dispatch(event(":comments/stop-mention"))}
    />
  );
}

function TagList({ at, above }: ListProps) {
  const { dispatch, text } = useApp();
  return (
    <Autocompleter
      choices={useScriptTags()}
      itemPath=":label"
      pluralNoun={text("comments/tags-noun", "tags")}
      single
      above={above}
      createNew
      createNoun={text("comments/tag-noun", "tag")}
      onSelect={({ id }) => dispatch(event(":comments/tag", { ...at, "tag-id": id }))}
      onCreate={(label) => {
        dispatch(event(":comments/write-tag", { ...at, label }));
        dispatch(
          event(":comments/create-tag", { label, "then-event": event(":comments/tag", { ...at, label }) }),
        );
      }}
      onDismiss={() => dispatch(event(":comments/stop-tag"))}
    />
  );
}

function Pickers({
  inputPath,
  content,
  pickersAbove: above,
  anchor,
}: ComposerProps & { readonly anchor: AnchorReference }) {
  const { dispatch } = useApp();
  const picker = useQuery(":comments/picker");
  const tags = useScriptTags();
  const labels = tags.map(({ label }) => label ?? "");
  const isNumber = (typed: string) =>
    Boolean(picker && picker.offset < content.t.length) && isTypedNumber(typed, labels);
  const { holding, pressedBeside } = useTypedPast(
    (typed) => dispatch(event(":comments/type-past-picker", { typed })),
    isNumber,
  );
  if (!picker || !equal(picker["input-path"], inputPath)) return null;
  const { kind, ...at } = picker;
  return (
    <Popover
      open
      anchor={anchor}
      anchorCorner={above ? "top left" : "bottom left"}
      popoverCorner={above ? "bottom left" : "top left"}
      fitAbove={!above}
      useLegacy
      // A list that its button opened stands behind no sign: what was typed there was only a search.
      shadowEvent={at.offset < content.t.length ? pressedBeside : event(":comments/stop-mention")}
    >
      <div {...holding}>
        {kind === ":mention" ? <MentionList at={at} above={above} /> : <TagList at={at} above={above} />}
      </div>
    </Popover>
  );
}

/** A field knows only its first value; this brings it every later one that wasn't typed into it. */
function useShownValue(fieldId: ParagraphId, content: RichText) {
  const { fieldCommands } = useApp();
  const shown = useRef(content);
  useLayoutEffect(() => {
    if (shown.current === content) return;
    shown.current = content;
    fieldCommands.send({ "paragraph-id": fieldId, command: command(":quill/reset", content) });
  });
  return shown;
}

const atEnd = { offset: ":end" } as const;

/** The one input for comments, replies, their changes and chat messages. */
export function CommentComposer(props: ComposerProps) {
  const { inputPath, content, isEdit } = props;
  // A reviewer knows neither the co-writers nor their tags.
  const isPlain = useQuery(":review?") || props.isPlain;
  const { dispatch, text } = useApp();
  const { smartQuotes } = useQuery(":page/surface");
  const frame = useRef<HTMLDivElement>(null);
  const fieldId = commentFieldId(inputPath);
  const shown = useShownValue(fieldId, content);
  const change = (value: RichText) => {
    shown.current = value;
    props.onChange(value);
  };
  const onKey = commentInputKeyHandler(dispatch, {
    "input-path": inputPath,
    "edit?": isEdit,
    "no-pickers?": isPlain,
    "enter-submits?": props.enterSubmits,
    submit: props.onSubmit,
    escape: props.onCancel,
  });
  // A dialog that closes gives the keyboard back to an input that its answer has closed as well, for a moment.
  const onFocus = () =>
    queueMicrotask(() => {
      if (frame.current?.contains(document.activeElement)) dispatch(event(":comments/input-focused"));
    });
  const placeholder = inputPath[2]
    ? text("comments/reply-elipsis", "Reply...")
    : text("comments/comment-elipsis", "Comment...");
  const atTextEnd = { "input-path": inputPath, offset: content.t.length };
  return (
    <div ref={frame} className="comment-composer">
      <RichTextField
        paragraphId={fieldId}
        orderPath={inputPath}
        docKind=":comment"
        content={content}
        placeholder={placeholder}
        isMultiline
        smartQuotes={smartQuotes}
        focusPos={props.takesFocus ? atEnd : null}
        onKey={onKey}
        onFocus={onFocus}
        onTextChange={commentTextChangeHandler(dispatch, change)}
      />
      {!isPlain && (
        <footer>
          {!isEdit && (
            <IconButton
              icon=":ui/users"
              size={12}
              small
              keepFocus
              aria-label={text("comments/mention", "Mention")}
              onClick={event(":comments/start-mention", atTextEnd)}
            />
          )}
          <IconButton
            icon=":beats/hash"
            size={12}
            small
            keepFocus
            aria-label={text("comments/insert-tag", "Insert tag")}
            onClick={event(":comments/start-tag", atTextEnd)}
          />
        </footer>
      )}
      <Pickers {...props} anchor={frame} />
    </div>
  );
}
