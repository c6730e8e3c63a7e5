/*
 * Shows the notes in two layouts: a sidebar whose header of buttons stands over the list, and a
 * narrow pair where the open note and the list take turns. The components keep no state of their
 * own. They read it through queries and change it by handing event descriptions to buttons and
 * menu items. In the narrow layout the body and the bar both go by `:notes/selected`, so choosing
 * a note or going back switches the two together.
 */
import { event } from "@client/core/loop/events";
import { isGuest } from "@client/core/state/account";
import { useApp, useQuery } from "@client/core/views/view";
import { IconButton } from "@client/ui/buttons/IconButton";
import { LoadingDots } from "@client/ui/displays/Dots";
import { MenuButton } from "@client/ui/overlays/MenuButton";
import { NewNoteButton, NoteMenuButton } from "../note-menu";
import { NotePanel, PageStandIn } from "../panel/NotePanel";
import { NoteTitle } from "../panel/NoteView";
import { useFileChooser } from "../parts";
import { NotesList } from "./NotesList";

function ImportMenu() {
  const { text } = useApp();
  const label = text("import", "Import");
  // The hooks in this array stand first in their `&&` chains, so they run on every render and in
  // the same order. Putting one behind a condition would break React's rule for hooks. An entry
  // that doesn't apply stays in the array as a falsy item.
  const items = [
    { label, "header?": true },
    { label: text("file", "File"), icon: ":phosphor/file-pdf", "on-click": useFileChooser() },
    !isGuest(useQuery(":current-account")) &&
      ({ label: "Zotero", icon: ":phosphor/books", "on-click": event(":sources/import-zotero") } as const),
    useQuery(":feature-enabled?", ":import-url") &&
      ({
        label: text("website", "Website"),
        icon: ":ui/link",
        "on-click": event(":notes/prompt-import-url"),
      } as const),
  ] as const;
  return (
    <MenuButton
      icon=":notes/import"
      aria-label={label}
      tooltip={{ label, placement: ":bottom" }}
      items={items}
      autoFlip
    />
  );
}

function TemplateMenu() {
  const { text } = useApp();
  const label = text("notes/from-template", "New note from template");
  // The README entry stands first whether or not there are templates. Templates are keyed by id,
  // since two of them may share a description.
  const items = [
    {
      label: text("notes/add-readme", "Add a README note"),
      "on-click": event(":notes/open-or-create-readme"),
    },
    ...useQuery(":templates/of-kind", ":notes").map(({ id, description }) => ({
      key: id,
      label: description,
      "on-click": event(":templates/import", { "template-id": id }),
    })),
  ];
  return (
    <MenuButton
      id="notes--from-template-btn"
      popoverFlag=":notes/from-template-popover"
      icon=":caret/down"
      size={12}
      aria-label={label}
      tooltip={{ label, placement: ":bottom" }}
      items={items}
      menuWidth={256}
      autoFlip
    />
  );
}

export function NotesSidebar() {
  const { text } = useApp();
  const mayWrite = useQuery(":write-access?");
  const isDocument = useQuery(":plumetta?");
  // A missing list and an empty one both count as no import; a single running import is enough to
  // put the dots in place of the heading.
  const isImporting = Boolean(useQuery(":notes/importing")?.length);
  return (
    <div id="sidebar-notes">
      <header>
        <h2>{isImporting ? <LoadingDots small color=":primary" /> : text("notes", "Notes")}</h2>
        {mayWrite && <NewNoteButton id="notes--add-note-btn" />}
        {mayWrite && isDocument && <ImportMenu />}
        {mayWrite && <TemplateMenu />}
      </header>
      <NotesList />
    </div>
  );
}

/** In a narrow window the open note takes the place of the list. */
export function NarrowNotes() {
  const id = useQuery(":notes/selected");
  return (
    <div id="sidebar-notes">
      {id ? <NotePanel id={id} place="narrow" /> : <NotesList />}
      <PageStandIn />
    </div>
  );
}

/**
 * The back button clears the selection, which also brings the list back in `NarrowNotes`. The
 * title is keyed by the note's id, so a change of note mounts a new title instead of carrying over
 * what the last one held.
 */
export function NarrowNotesBar() {
  const { text } = useApp();
  const id = useQuery(":notes/selected");
  // Asked even when nothing is selected, because a hook can't be skipped. The menu button waits
  // for the note itself, not just for its id.
  const note = useQuery(":paragraph-raw", id ?? "");
  return (
    <div className="notes-narrow-bar">
      {id && (
        <IconButton
          icon=":arrow/left"
          aria-label={text("back", "Back")}
          onClick={event(":notes/select", { id: null })}
        />
      )}
      {id ? <NoteTitle key={id} id={id} /> : <h2 className="note-title">{text("notes", "Notes")}</h2>}
      {note && <NoteMenuButton note={note} />}
      {useQuery(":write-access?") && <NewNoteButton />}
    </div>
  );
}
