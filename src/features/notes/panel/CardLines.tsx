// What the note of a card shows above its text.
import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { Icon } from "@client/ui/icons/Icon";
import { useOpen } from "@client/ui/overlays/open-flag";
import { useAnswers } from "@client/ui/use-answers";
import { hueStyle, ImagesButton } from "@features/outline/cards/card-parts";
import { NoteCardPreview } from "@features/outline/cards/NoteCardPreview";
import type { Paragraph } from "@model/document/paragraph";
import { firstDraftInfo } from "@model/notes/note-ops";
import { keysOn } from "@model/outline/cards";
import type { MouseEvent } from "react";
import { noIds, Spinner } from "../parts";
import { PromptButton } from "../research/PromptButton";

function ElementLine({ card }: { readonly card: Paragraph }) {
  const { dispatch, text } = useApp();
  const elements = useAnswers(":cards/known", keysOn(card.refs)).flatMap((element) => element ?? []);
  if (elements.length === 0) return null;
  return (
    <div className="note-line note-elements">
      <Icon icon=":ui/hash" size={12} color=":muted" />
      {elements.map(({ id, title, color }) => (
        <button
          key={id}
          type="button"
          style={hueStyle(color)}
          onClick={() => dispatch(event(":notes/open-note-or-card-note", { "card-or-note-id": id }))}
        >
          {title?.t || text("untitled", "Untitled")}
        </button>
      ))}
    </div>
  );
}

function Attachment({ draft }: { readonly draft: Paragraph }) {
  const { dispatch, text } = useApp();
  const mayWrite = useQuery(":write-access?");
  const first = useQuery(":paragraph-raw", draft["paragraph-order"]?.[0] ?? "");
  const { status } = firstDraftInfo(draft);
  const click = ({ altKey }: MouseEvent) => {
    const then = event(":notes.flesh-out/reject", { "note-id": draft.id });
    if (status === ":done") dispatch(event(":notes/select", { id: draft.id }));
    else if (mayWrite && (status === ":error" || altKey))
      dispatch(event(":ui.prompt/open", { message: text("notes/remove", "Remove?"), then }));
  };
  return (
    <button type="button" className="note-attachment" onClick={click}>
      {status === ":done" ? (
        <span className="truncate">{(first?.content ?? draft.title)?.t}</span>
      ) : status === ":error" ? (
        <>
          <Icon icon=":ui/warn" size={12} noColor />
          {text("error", "Error")}
        </>
      ) : (
        <Spinner />
      )}
    </button>
  );
}

function Attachments({ note }: { readonly note: Paragraph }) {
  const { dispatch, text } = useApp();
  const flag = [":notes/attachments?", note.id];
  const isOpen = useOpen(flag);
  const drafts = useAnswers(":paragraph-raw", useQuery(":notes/ids") ?? noIds).flatMap((other) =>
    other?.["note-type"] === ":ai-draft" && other["parent-note-id"] === note.id ? [other] : [],
  );
  if (drafts.length === 0) return null;
  return (
    <div className="note-line">
      <button
        type="button"
        className="note-line"
        aria-label={text("notes/attachments", "Attachments")}
        aria-expanded={isOpen}
        onClick={() => dispatch(event(":ui/toggle", { flag }))}
      >
        <Icon icon=":phosphor/paperclip" size={16} color=":muted" />
        <span className="note-count">{drafts.length}</span>
        {!isOpen && <Icon icon=":caret/right" size={12} color=":muted" />}
      </button>
      {isOpen && drafts.map((draft) => <Attachment key={draft.id} draft={draft} />)}
    </div>
  );
}

export function CardLines({ note, isBible }: { readonly note: Paragraph; readonly isBible: boolean }) {
  const { text } = useApp();
  const card = useQuery(":cards/known", note["card-id"] ?? "");
  const bibleId = useQuery(":drafts/bible-draft-id") ?? undefined;
  const hasAi = useQuery(":ai/enabled?");
  const mayWrite = useQuery(":write-access?");
  if (!card) return null;
  const run = event(":notes/run-prompt", { "note-id": note.id, "prompt-key": ":first-draft" });
  return (
    <div className="note-block">
      <NoteCardPreview id={card.id} />
      <ElementLine card={card} />
      <div className="note-line">
        <ImagesButton card={card} bibleId={isBible ? bibleId : undefined} />
        {hasAi && mayWrite && !isBible && (
          <>
            <Icon icon=":ui/sparkle" size={16} color=":violet-60" />
            {text("notes/actions", "Actions")}
            <PromptButton
              noteId={note.id}
              promptKey=":first-draft"
              label={text("first-draft", "First draft")}
              onClick={run}
            />
          </>
        )}
      </div>
      <Attachments note={note} />
    </div>
  );
}
