import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { IconButton } from "@client/ui/buttons/IconButton";
import { Icon } from "@client/ui/icons/Icon";
import { classes } from "@client/ui/styles/colors";
import { textAt } from "@model/document/citations/citations";
import { childOrder } from "@model/document/paragraph";
import { fieldTextLength } from "@model/document/paragraph-text";
import type { ParagraphId } from "@model/document/rich-text";
import { citedWork, footnotesPath, shortCitation } from "@model/notes/footnotes";
import { type MouseEvent, memo, useEffect, useMemo, useRef } from "react";
import { NoteField } from "../panel/NoteField";
import { noIds } from "../parts";
import { useCitableSources } from "./citable-sources";

const commit = event(":references/commit-fields");

/** Nothing may begin a new paragraph in a footnote. */
const annotationKeys = { Enter: commit, "S-Enter": commit, "Mod-Enter": null };

function ReferenceChip({ id, footnoteId }: { readonly id: ParagraphId; readonly footnoteId: ParagraphId }) {
  const { dispatch, text } = useApp();
  const reference = useQuery(":paragraph-raw", id);
  const style = useQuery(":document/format").citations?.style;
  const alike = useQuery(":references/alike");
  const mayWrite = useQuery(":write-access?");
  const orderPath = useMemo(() => childOrder(footnoteId), [footnoteId]);
  if (!reference) return null;
  const of = { "footnote-id": footnoteId, "reference-id": id };
  const affix = (field: ":prefix" | ":locator" | ":suffix", label: string) => {
    if (!mayWrite && !fieldTextLength(reference, field)) return null;
    const takeCaret = (press: MouseEvent) => {
      if (!mayWrite || (press.target as Element).closest(".note-field")) return;
      press.preventDefault();
      dispatch(event(":focus/set", { "paragraph-id": id, "order-path": orderPath, field, offset: ":end" }));
    };
    const next = event(":references/next-field", { ...of, field });
    const previous = event(":references/next-field", { ...of, field, "previous?": true });
    // Tab goes the same way by itself, and on to what stands between the fields.
    const keys = { ...annotationKeys, "A-ArrowRight": next, "A-ArrowLeft": previous };
    return (
      // biome-ignore lint/a11y/noStaticElementInteractions: Tab leads from field to field
      <div className="reference-affix" title={label} onMouseDown={takeCaret}>
        {field === ":locator" && <span className={classes(!reference.locator?.t && "o-50")}>pp.</span>}
        <NoteField
          paragraph={reference}
          field={field}
          orderPath={orderPath}
          docKind=":affix"
          label={label}
          keys={keys}
        />
      </div>
    );
  };
  const work = citedWork(reference);
  return (
    <div className="reference-chip">
      <Icon icon={reference["zotero-item"] ? ":phosphor/books" : ":phosphor/file"} size={12} color=":muted" />
      {reference.prefix && affix(":prefix", text("references/prefix", "Prefix"))}
      <i title={textAt(work, ":title")}>{shortCitation(work, style, alike) ?? textAt(work, ":title")}</i>
      {reference.locator && affix(":locator", text("references/pages", "Pages"))}
      {reference.suffix && affix(":suffix", text("references/suffix", "Suffix"))}
      {mayWrite && (
        <IconButton
          icon=":ui/close"
          size={12}
          small
          tooltip={text("references/remove", "Remove reference")}
          onClick={event(":references/remove", of)}
        />
      )}
    </div>
  );
}

type Label = string | number;

/** The label leads to the marker; with several markers, a letter for each does. */
function FootnoteLabel({ id, label }: { readonly id: ParagraphId; readonly label: Label }) {
  const { dispatch, text } = useApp();
  const holders = useQuery(":analysis/paragraph", id)?.["parent-pids"] ?? noIds;
  const link = (label: Label, index: number) => (
    <button
      key={index}
      type="button"
      title={text("footnotes/to-marker", "Show in the text")}
      onClick={() => dispatch(event(":notes/go-to-footnote-ref", { "footnote-id": id, index }))}
    >
      {label}
    </button>
  );
  if (holders.length < 2) return link(label, 0);
  return (
    <>
      {label}
      {holders.map((_, index) => link(String.fromCharCode(97 + index), index))}
    </>
  );
}

/** One without a label is an orphan. */
const FootnoteRow = memo(function FootnoteRow({
  id,
  label,
  hasWorks,
}: {
  readonly id: ParagraphId;
  readonly label?: Label;
  /** There is something that it could cite as well. */
  readonly hasWorks: boolean;
}) {
  const { text } = useApp();
  const footnote = useQuery(":paragraph-raw", id);
  const flash = useQuery(":paragraph/edit-info", id)?.["extra-class"];
  const mayAdd = useQuery(":write-access?");
  if (!footnote) return null;
  const references = footnote["paragraph-order"] ?? noIds;
  return (
    <li id={`p${id}`} className={classes("footnote-row", !label && "is-orphan", flash)}>
      <span className="footnote-number">{label ? <FootnoteLabel id={id} label={label} /> : "-"}</span>
      <div className="footnote-text">
        {references.map((referenceId) => (
          <ReferenceChip key={referenceId} id={referenceId} footnoteId={id} />
        ))}
        {references.length === 0 && (
          <NoteField
            paragraph={footnote}
            field=":content"
            orderPath={footnotesPath}
            label={text("footnote", "Footnote")}
            placeholder={text("notes/start-writing", "Start writing...")}
            keys={annotationKeys}
          />
        )}
      </div>
      {mayAdd && hasWorks && references.length > 0 && (
        <IconButton
          icon=":ui/plus"
          size={12}
          small
          tooltip={text("references/add", "Add reference")}
          onClick={event(":footnotes/request", { "footnote-id": id })}
        />
      )}
    </li>
  );
});

/**
 * The footnotes in their order. One whose line a co-writer has put into the stash has no number, but stays in its place
 * while somebody writes in it.
 */
function useRows(order: readonly ParagraphId[], orphans: readonly ParagraphId[]): readonly ParagraphId[] {
  const caretId = useQuery(":selection/focus-id");
  const path = useQuery(":selection/order-path");
  const all = useQuery(":footnotes/ids") ?? noIds;
  const id = all.find((each) => each === caretId || each === path?.[2]);
  const shown = useRef(order);
  let rows = order.filter((each) => !orphans.includes(each));
  if (id && !order.includes(id) && !orphans.includes(id)) {
    const above = shown.current.slice(0, shown.current.indexOf(id)).findLast((each) => rows.includes(each));
    rows = rows.toSpliced(above ? rows.indexOf(above) + 1 : 0, 0, id);
  }
  useEffect(() => {
    shown.current = rows;
  });
  return rows;
}

export function FootnotesView() {
  const { dispatch, text } = useApp();
  const order = useQuery(":notes/footnote-order") ?? noIds;
  const all = useQuery(":footnotes/ids");
  const orphans = useQuery(":footnotes/orphan-ids") ?? noIds;
  const rows = useRows(order, orphans);
  const numbered = useQuery(":notes/numbered-footnotes");
  // A citation stands in the text as words and has no number, here as in files.
  const labelOf = (id: ParagraphId) => numbered.indexOf(id) + 1 || (order.includes(id) ? "↑" : "");
  const mayWrite = useQuery(":write-access?");
  const hasSources = useCitableSources().length > 0;
  const hasWorks = Boolean(useQuery(":current-account/zotero")) || hasSources;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the search reads every paragraph, so only these start it
  useEffect(() => dispatch(event(":footnotes/find-orphans")), [dispatch, order, all]);
  return (
    <div className="note-body">
      <ol className="footnotes">
        {rows.map((id) => (
          <FootnoteRow key={id} id={id} label={labelOf(id)} hasWorks={hasWorks} />
        ))}
      </ol>
      {orphans.length > 0 && (
        <>
          <div className="note-line footnote-orphans">
            <h3>{text("footnotes/orphaned", "Orphaned footnotes")}</h3>
            {mayWrite && (
              <SecondaryButton small onClick={event(":footnotes/delete-orphans")}>
                {text("footnotes/delete-all", "Delete all")}
              </SecondaryButton>
            )}
          </div>
          <ol className="footnotes">
            {orphans.map((id) => (
              <FootnoteRow key={id} id={id} hasWorks={hasWorks} />
            ))}
          </ol>
        </>
      )}
    </div>
  );
}
