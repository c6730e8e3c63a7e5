import { useApp, useQuery } from "@client/core/views/view";
import type { CaretRecord } from "@client/editing/state";
import { kindLabel } from "@client/editing/toolbar/ElementChooser";
import type { EditDecorations, TextRange } from "@client/richtext/editor/edit-decorations";
import type { TextProps } from "@client/richtext/field-props";
import { changemarkDecorationAttrs, deleteMarksOf } from "@client/richtext/marks/change-marks";
import { searchResultRanges } from "@client/richtext/marks/mark-ranges";
import { RichTextField } from "@client/richtext/RichTextField";
import { StaticText } from "@client/richtext/StaticText";
import { isCommentedField } from "@model/comments/records";
import { type Keyword, lookup } from "@model/data";
import { elementKindTable } from "@model/document/element-kinds";
import type { KeyContext } from "@model/document/keys/paragraph-keys";
import type { PageEntry } from "@model/document/lines/paginate-paragraph";
import type { OrderPath, Paragraph } from "@model/document/paragraph";
import { fieldValue, isSameField, nameOfBeat } from "@model/document/paragraph-text";
import type { RichText } from "@model/document/rich-text";
import { useMemo, useRef } from "react";
import { PageBreak } from "../PageBreak";
import { CompletionList } from "./CompletionList";
import { useFieldHandlers } from "./field-handlers";
import { useLinkColors } from "./link-colors";
import { TypingHint } from "./TypingHint";

export type FieldOptions = {
  readonly placeholder?: string;
  /** Chooses what the text may hold; `:document` when missing. */
  readonly docKind?: Keyword;
  readonly hideComments?: boolean;
  /** Never an editor. */
  readonly isStatic?: boolean;
  /** An editor also without the caret. Only for places with few fields. */
  readonly staysLive?: boolean;
  readonly isReadOnly?: boolean;
  readonly isMultiline?: boolean;
};

type Props = FieldOptions & {
  readonly orderPath: OrderPath;
  readonly paragraph: Paragraph;
  readonly field?: KeyContext["field"];
  /** The page breaks to draw in the text. */
  readonly pages?: readonly PageEntry[];
};

const renderPageBreak = (entry: PageEntry) => <PageBreak entry={entry} />;

/** The field's share of a selection over several paragraphs. */
function selectedRange(selected: CaretRecord | boolean | undefined, length: number): TextRange | undefined {
  if (!selected) return undefined;
  if (selected === true) return [0, length];
  return selected.direction === ":down" ? [0, selected.offset] : [selected.offset, length];
}

function useDecorations({ paragraph, field = ":content", hideComments }: Props, content: RichText) {
  const { id, ins, del } = paragraph;
  const references = useLinkColors(content);
  const canBeCommented = isCommentedField(field) && !hideComments;
  const comments = useQuery(
    ":paragraph/comment-ms",
    canBeCommented ? id : "",
    canBeCommented ? field : undefined,
  );
  const selected = useQuery(":selected?", id);
  const remote = useQuery(":collab/selections", id, field);
  const misspellings = useQuery(":spellcheck/misspellings", id);
  const reviewed = useQuery(":spellcheck/focused-word", id);
  const named = useQuery(":paragraph/named-elements", id, field);
  const hits = useQuery(":search/hits", id);
  const { showsDeletions, foldsDeletions, changeMarks } = useQuery(":page/surface");
  const marked = useQuery(":paragraph/with-deletions", showsDeletions && !del ? id : "");
  return useMemo((): EditDecorations => {
    const { length } = content.t;
    const changes = {
      "remote-selections": remote,
      changemarks: changemarkDecorationAttrs({ ...content, ins, del }).filter(
        ([, { changemark }]) => changemark !== "ins" || changeMarks !== ":hide",
      ),
      "delete-marks": marked && deleteMarksOf(fieldValue(marked, field)),
      "hover-deletes?": foldsDeletions,
      "del-marker?": showsDeletions && Boolean(del),
      "search-results": hits && typeof field === "string" ? searchResultRanges(hits, field) : undefined,
      comments,
      "named-elements": named,
    };
    // These ranges are counted in the content; other fields show only whether the paragraph is selected.
    if (field !== ":content") return { ...changes, selection: selected === true ? [0, length] : undefined };
    return {
      ...changes,
      references,
      misspellings: misspellings ?? undefined,
      "focused-word": reviewed,
      selection: selectedRange(selected, length),
    };
  }, [
    field,
    comments,
    named,
    references,
    selected,
    remote,
    misspellings,
    reviewed,
    hits,
    content,
    ins,
    del,
    marked,
    showsDeletions,
    foldsDeletions,
    changeMarks,
  ]);
}

function usePlaceholder({ paragraph, placeholder, isReadOnly }: Props, isEmpty: boolean): string | undefined {
  const { text } = useApp();
  const { isDocument, isNarrow } = useQuery(":page/surface");
  const isFirst = useQuery(":page/first-id") === paragraph.id;
  const beat = useQuery(":paragraph-raw", paragraph["beat-id"] ?? "");
  if (!isEmpty || paragraph.del) return undefined;
  if (placeholder !== undefined) return placeholder;
  if (isDocument && isFirst && paragraph.kind === ":title") return text("page/your-title", "Your title...");
  if (paragraph.kind === ":image" && !isReadOnly) return text("page/describe-image", "Add a description...");
  // Where the keys would cover the page, a new script has no caret that shows the place.
  const lacksCaret = isFirst && isNarrow && !isReadOnly;
  if (!beat) return lacksCaret ? text("notes/start-writing", "Start writing...") : undefined;
  return nameOfBeat(beat) || text("untitled", "Untitled");
}

function LiveField({ shown, ...props }: Props & { readonly shown: TextProps }) {
  const { orderPath, paragraph, field = ":content" } = props;
  const { id } = paragraph;
  const { text } = useApp();
  const surface = useQuery(":page/surface");
  const label =
    lookup(surface.format.elements, paragraph.kind)?.label ?? lookup(elementKindTable, paragraph.kind)?.label;
  const focusPos = useQuery(":focus-pos", id);
  // Only page breaks need them, and they change with every letter.
  const lines = useQuery(":analysis/lines", props.pages?.length ? id : "");
  const isTracking = Boolean(useQuery(":edited-draft")?.["tracking-base-id"]);
  const lacksChecker = useQuery(":spellcheck/failed?");
  const isDrunkMode = useQuery(":ui/toggled?", ":drunk-mode");
  const authorId = useQuery(":current-account")?.id;
  const goesOn = useQuery(":page/goes-on?", id);
  const handlers = useFieldHandlers(orderPath, paragraph, field);
  const wrapper = useRef<HTMLDivElement>(null);
  const isLocked = Boolean(props.isReadOnly || paragraph.del);
  // Until the draft is open nobody knows who may write.
  const stage = useQuery(":loading-state");
  const isOpening = stage === ":cache" || stage === ":document";
  const hasCaret = !isLocked && Boolean(focusPos) && isSameField(focusPos?.field, field);
  const isTranslation = typeof field !== "string";
  return (
    <div className="richtext-wrapper" ref={wrapper}>
      <RichTextField
        {...shown}
        {...handlers}
        label={label && kindLabel(text, { kind: paragraph.kind, label })}
        paragraphId={id}
        orderPath={orderPath}
        docKind={props.docKind ?? ":document"}
        focusPos={focusPos}
        paragraph={paragraph}
        format={surface.format}
        lines={isTranslation ? undefined : lines}
        isTracking={isTracking}
        authorId={authorId}
        smartQuotes={surface.smartQuotes}
        isMultiline={props.isMultiline}
        autoCapitalize={surface.capitalizes}
        goesOn={goesOn}
        disableBrowserSpellcheck={surface.isTouch || !lacksChecker}
        disableKeys={isLocked}
        hidesKeyboard={isLocked && !isOpening}
        isDrunkMode={isDrunkMode}
        hideComments={props.hideComments}
      />
      {hasCaret && !isTranslation && shown.content.t === "" && (
        <TypingHint paragraph={paragraph} placeholder={shown.placeholder} />
      )}
      {hasCaret && <CompletionList paragraph={paragraph} anchor={wrapper} />}
    </div>
  );
}

/** One field of a paragraph: static text, or an editor while the caret is in the paragraph. */
export function ParagraphField(props: Props) {
  const { paragraph, field = ":content", pages } = props;
  const content = fieldValue(paragraph, field);
  const isFocused = Boolean(useQuery(":focus-pos", paragraph.id));
  const renderKey = useQuery(":paragraph/re-render-key", paragraph.id);
  const shown: TextProps = {
    content,
    paragraphId: paragraph.id,
    field,
    decorations: useDecorations(props, content),
    placeholder: usePlaceholder(props, content.t === ""),
    ...(pages && { pages, renderPageBreak }),
  };
  const isLive = !props.isStatic && (isFocused || (props.staysLive && !props.isReadOnly));
  return isLive ? <LiveField key={renderKey} {...props} shown={shown} /> : <StaticText {...shown} />;
}
