import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { IconButton } from "@client/ui/buttons/IconButton";
import { Icon } from "@client/ui/icons/Icon";
import { classes } from "@client/ui/styles/colors";
import { useAnswers } from "@client/ui/use-answers";
import { childOrder } from "@model/document/paragraph";
import { nameOfBeat } from "@model/document/paragraph-text";
import type { ParagraphId } from "@model/document/rich-text";
import { useEffect } from "react";
import { NotePanel, PageStandIn } from "../panel/NotePanel";
import { useDrops } from "../panel/use-drops";
import { noIds, Picker, useFileChooser } from "../parts";
import { BLOCK_PICKER } from "./mode-events";

function StartView({ title }: { readonly title: string }) {
  const { text } = useApp();
  return (
    <div className="research-start">
      <h2>{title}</h2>
      <p>{text("research/select-from-sidebar", "Select a note from the sidebar on the left")}</p>
      <SecondaryButton icon=":ui/block" onClick={event(":research-mode/start-block-picker")}>
        {text("research/select-block", "Select a block")}
      </SecondaryButton>
      <SecondaryButton icon=":sidebar/note" onClick={event(":notes/?show-list")}>
        {text("research/select-note", "Select a note")}
      </SecondaryButton>
      {useQuery(":write-access?") && (
        <SecondaryButton icon=":phosphor/note-pencil" onClick={event(":notes/create")}>
          {text("research/new-note", "Start a new note")}
        </SecondaryButton>
      )}
    </div>
  );
}

/** Stands in place of the page. */
export function ResearchView() {
  const { text } = useApp();
  return (
    <>
      <NotePanel id={useQuery(":research-mode/note-id") ?? undefined} place="research">
        <StartView title={text("research/how-to-start", "How do you want to start developing?")} />
      </NotePanel>
      <PageStandIn />
    </>
  );
}

function NoMaterials() {
  const { text } = useApp();
  const mayWrite = Boolean(useQuery(":write-access?"));
  const { isOver, handlers } = useDrops({ takesFiles: mayWrite });
  const chooseFile = useFileChooser();
  return (
    <div className={classes("research-drop-area", isOver && "is-over")} {...handlers}>
      <StartView title={text("research/more-materials", "Open more materials...")} />
      {mayWrite && (
        <button type="button" className="research-drop-box" onClick={chooseFile}>
          <Icon icon=":phosphor/upload-simple" size={24} color=":muted" />
          {text("research/drop-pdf", "Drag and drop a PDF to upload")}
          <small>{text("research/choose-file", "or click to choose a file")}</small>
        </button>
      )}
    </div>
  );
}

function Material({ id }: { readonly id: ParagraphId }) {
  const { dispatch } = useApp();
  // The materials of the last visit are shown without having been opened.
  useEffect(
    () => dispatch(event(":analyzer/init-order-path", { "order-path": childOrder(id) })),
    [dispatch, id],
  );
  return <NotePanel id={id} place="material" />;
}

/** Beside the research note: its materials, or in a screenplay the usual panel. */
export function ResearchSideView() {
  const { text } = useApp();
  const isDocument = useQuery(":plumetta?");
  const mayWrite = useQuery(":write-access?");
  const selected = useQuery(":notes/selected");
  const mainId = useQuery(":research-mode/note-id");
  const ids = useAnswers(":cards/known", useQuery(":research-mode/note-ids") ?? noIds).flatMap((note) =>
    note && note.id !== mainId ? [note.id] : [],
  );
  if (!isDocument) return selected && <NotePanel id={selected} place="side" />;
  if (ids.length === 0) return mainId && <NoMaterials />;
  return (
    <div className="research-materials">
      {ids.map((id) => (
        <Material key={id} id={id} />
      ))}
      {mainId && mayWrite && (
        <IconButton
          icon=":phosphor/note-pencil"
          size={20}
          tooltip={text("research/new-material", "New Note")}
          onClick={event(":notes/create")}
        />
      )}
    </div>
  );
}

function Beats() {
  const { dispatch, text } = useApp();
  const close = () => dispatch(event(":ui/toggle-off", { flag: BLOCK_PICKER }));
  const ids = [...useQuery(":outline/acts").flat(), ...useQuery(":outline/inbox-order")];
  const items = useAnswers(":paragraph-raw", ids).flatMap((beat) => {
    const label = (beat && nameOfBeat(beat)) || text("untitled", "Untitled");
    return beat ? [{ id: beat.id, label, words: label, "fuzzy/icon": ":ui/block" as const }] : [];
  });
  return (
    <Picker
      items={items}
      placeholder={text("research/select-block", "Select a block")}
      maxResults={25}
      onClose={close}
      onSelect={({ id }) => {
        close();
        dispatch(event(":outline/open-card-note", { "card-id": id }));
      }}
    />
  );
}

export const BlockPicker = () => useQuery(":ui/toggled?", BLOCK_PICKER) && <Beats />;
