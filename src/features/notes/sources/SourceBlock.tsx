/*
 * Shows one source inside its note: a button that opens the imported text, or the state of the
 * import while there is no text to open. Once the content is there and the user may write, two
 * more lines appear, one to correct author and year and one with the prompts and the highlight
 * import. Nothing is changed here directly; every action is dispatched as an event that carries
 * the id of the note or of its content.
 */
import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { Icon } from "@client/ui/icons/Icon";
import { CommittedInput } from "@client/ui/inputs/CommittedInput";
import { getIn, isRecord } from "@model/data";
import type { Paragraph } from "@model/document/paragraph";
import { shownAuthors, shownYear } from "@model/notes/source-work";
import { useId } from "react";
import { Spinner } from "../parts";
import { PromptButton } from "../research/PromptButton";

const prompts = [
  [":summarize", "Summarize"],
  [":key-findings", "Extract key findings"],
  [":quotes", "Extract quotes"],
] as const;

/**
 * The prompts run on the note, while the highlight import is given the id of the content
 * paragraph. Only the prompts depend on AI being enabled.
 */
function SourceActions({ note, content }: { readonly note: Paragraph; readonly content: Paragraph }) {
  const { text } = useApp();
  const hasAi = useQuery(":ai/enabled?");
  return (
    <div className="note-line">
      {hasAi && <Icon icon=":ui/sparkle" size={16} color=":violet-60" />}
      {hasAi &&
        prompts.map(([key, label]) => (
          <PromptButton
            key={key}
            noteId={note.id}
            promptKey={key}
            label={text(`sources/${key.slice(1)}`, label)}
            onClick={event(":notes/run-prompt", { "note-id": note.id, "prompt-key": key })}
          />
        ))}
      <PromptButton
        noteId={note.id}
        promptKey=":highlights"
        label={text("sources/highlights", "Import highlights")}
        onClick={event(":sources/import-highlights", { "source-content-id": content.id })}
      />
    </div>
  );
}

/** What an import has guessed, and every citation says. A work of the reference manager is corrected there. */
function SourceWork({ content }: { readonly content: Paragraph }) {
  const { dispatch, text } = useApp();
  const id = useId();
  const work = getIn(content.metadata, [":csljson"]);
  // Without a stored work there is nothing to correct, and content that carries a library item is
  // not edited here.
  if (!isRecord(work) || content["zotero-item"]) return null;
  // Each field sends only its own key, so committing a year leaves the author out of the event
  // altogether.
  const correct = (typed: { readonly author?: string; readonly year?: string }) =>
    dispatch(event(":sources/correct-work", { "source-content-id": content.id, ...typed }));
  return (
    <div className="note-line source-work">
      <label htmlFor={`${id}-author`}>{text("sources/author", "Author")}</label>
      <CommittedInput
        id={`${id}-author`}
        value={shownAuthors(work)}
        placeholder={text("sources/author-example", "Harrow, Ada; Reed, Tom")}
        onCommit={(author) => correct({ author })}
      />
      <label htmlFor={`${id}-year`}>{text("sources/year", "Year")}</label>
      <CommittedInput id={`${id}-year`} value={shownYear(work)} onCommit={(year) => correct({ year })} />
    </div>
  );
}

/** How the import stands, and the way to the imported text. */
export function SourceBlock({ note }: { readonly note: Paragraph }) {
  const { dispatch, text } = useApp();
  const {
    "content-id": id,
    "processing?": isProcessing,
    "failed?": hasFailed,
    "source-type": type,
  } = note.source ?? {};
  // Hooks must run on every render, so a note without a source still makes this query, with an
  // empty id.
  const stored = useQuery(":paragraph-raw", id ?? "");
  // Stored content is ignored while the import runs. That keeps the button disabled and hides the
  // fields and actions, even if the paragraph exists already.
  const content = isProcessing ? undefined : stored;
  const mayWrite = useQuery(":write-access?");
  // A failure outranks the type: a web page that failed to import shows the warning, not the
  // globe.
  const icon = hasFailed ? ":ui/warn" : type === ":url" ? ":phosphor/globe" : ":phosphor/file";
  const state = isProcessing ? (
    <em>{text("sources/in-process", "Processing")}</em>
  ) : (
    text("sources/file-failed", "Failed to import file")
  );
  return (
    <div className="note-block source-block">
      <button
        type="button"
        disabled={!content}
        onClick={() => dispatch(event(":notes/select", { id, focus: ":none" }))}
      >
        {isProcessing ? <Spinner /> : <Icon icon={icon} size={16} color=":muted" />}
        <span className="flex-g1">{content ? content.title?.t : state}</span>
        {content && <Icon icon=":page/open" size={16} color=":muted" />}
      </button>
      {content && mayWrite && <SourceWork content={content} />}
      {content && mayWrite && <SourceActions note={note} content={content} />}
    </div>
  );
}
