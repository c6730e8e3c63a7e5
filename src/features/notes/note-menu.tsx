/*
 * Builds the menu of a single note and the button that makes new ones. `useNoteMenu` reads rights,
 * features, categories and templates, and from them puts together items that carry events, so a
 * click changes nothing here directly. Several of those events are answered by the note handlers,
 * which look the note up again by its id. `NoteMenuButton` only wraps that list, while
 * `NewNoteButton` chooses between a plain button and a menu.
 */
import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { IconButton } from "@client/ui/buttons/IconButton";
import { MenuButton } from "@client/ui/overlays/MenuButton";
import type { MenuItem } from "@client/ui/overlays/menu-item";
import type { Paragraph } from "@model/document/paragraph";

/**
 * What "Add color" gives a note. The entry is offered only while the note has no colour.
 */
const FIRST_COLOR = "blue";

/** Empty for a note that the writer can do nothing with. */
export function useNoteMenu(note: Paragraph | undefined): readonly MenuItem[] {
  const { text } = useApp();
  const isDocument = useQuery(":plumetta?");
  const mayWrite = useQuery(":write-access?");
  const hasAi = useQuery(":ai/enabled?");
  const importsLinks = useQuery(":feature-enabled?", ":import-url");
  const categories = useQuery(":notes/categories");
  const templates = useQuery(":templates/of-kind", ":notes");
  const isReadme = useQuery(":notes/readme-id") === note?.id;
  const isResearched = useQuery(":research-mode/note-id") === note?.id;
  const isNarrow = useQuery(":window/narrow?");
  // Has to come after the hooks, as their number must not change between renders. It also keeps
  // `isReadme` and `isResearched` from counting when both sides of their comparison are undefined.
  if (!note) return [];
  const of = { "note-id": note.id };
  // False outside a document, in a narrow window, or when this note is already the one open for
  // research.
  const develop: MenuItem | false = isDocument &&
    !isNarrow &&
    !isResearched && {
      label: text("notes/develop", "Develop topic"),
      icon: ":things/lightbulb",
      "on-click": event(":research-mode/open", of),
    };
  // Also offered without write access, because saving a template leaves the script's document
  // unchanged.
  const saveAsTemplate: MenuItem = {
    label: text("notes/save-as-template", "Save as template"),
    icon: ":settings/templates",
    "on-click": event(":notes/save-as-template", of),
  };
  // Everything after this line edits the script or brings something into it, so a reader's menu
  // ends here.
  if (!mayWrite) return develop ? [develop, saveAsTemplate] : [saveAsTemplate];
  // The item of the note's present category is marked active. "Remove" sends null and is there
  // even if the note has no category.
  const categoryItems: readonly MenuItem[] = [
    {
      label: text("remove", "Remove"),
      "on-click": event(":notes/set-category", { ...of, "category-id": null }),
    },
    { label: ":separator" },
    ...categories.map(({ id, name }) => ({
      key: id,
      label: name || text("untitled", "Untitled"),
      "select?": true,
      "active?": id === note["category-id"],
      "on-click": event(":notes/set-category", { ...of, "category-id": id }),
    })),
  ];
  // Pairs of name and id, in that order, as `:notes/prompt-template-append` passes them straight
  // to the select.
  const choices = templates.map(({ description, id }) => [description ?? "", id] as const);
  // The order here is the order of the menu, and entries that don't apply stay in as falsy values
  // until the end. The card makes a difference twice: only a note with one can get a first draft,
  // and such a note can move its contents to the script, where a note without one offers to create
  // a beat instead.
  const items: readonly (MenuItem | false | undefined | null)[] = [
    develop,
    isDocument &&
      !note.color && {
        label: text("notes/add-color", "Add color"),
        icon: ":ui/palette",
        "on-click": event(":notes/set-color", { ...of, color: FIRST_COLOR }),
      },
    categories.length > 0 && {
      label: text("notes/category", "Category..."),
      icon: ":phosphor/tag",
      popover: { items: categoryItems, "menu-opts": { fuzzySearch: true } },
    },
    {
      label: note["pinned?"] ? text("notes/unpin", "Unpin note") : text("notes/pin", "Pin note"),
      icon: ":sidebar/pin",
      "on-click": event(":notes/toggle-pin", of),
    },
    {
      label: text("notes/open-with-script", "Open with script"),
      icon: ":beats/book-open",
      ...(isReadme && { "icon-color": ":primary", "label-color": ":primary" }),
      "on-click": event(":notes/set-readme", { "note-id": isReadme ? null : note.id }),
    },
    hasAi &&
      Boolean(note["card-id"]) && {
        label: text("notes/write-first-draft", "Write first draft in a note"),
        icon: ":ui/sparkle",
        "on-click": event(":notes/run-prompt", { ...of, "prompt-key": ":first-draft" }),
      },
    importsLinks && {
      label: text("notes/import-from-link", "Import from link"),
      icon: ":ui/link",
      "on-click": event(":notes/prompt-import-url"),
    },
    templates.length > 0 && {
      label: text("notes/import-template", "Import template into note"),
      icon: ":notes/import",
      "on-click": event(":notes/prompt-template-append", { ...of, choices }),
    },
    saveAsTemplate,
    note["card-id"]
      ? isDocument && {
          label: text("notes/move-to-script", "Move contents to script"),
          icon: ":desk/scripts",
          "on-click": event(":notes/move-contents-to-script", of),
        }
      : {
          label: text("notes/create-beat", "Create beat from note"),
          icon: ":ui/block",
          "on-click": event(":outline/add-beat", { ...of, "force-connect?": true, title: note.title?.t }),
        },
    {
      label: text("delete", "Delete"),
      icon: ":ui/trash",
      "icon-color": ":red-70",
      "label-color": ":red-70",
      "on-click": event(":ui.prompt/open", {
        message: text("sure", "Sure?"),
        info: note.title?.t.trim() || text("untitled", "Untitled"),
        then: event(":notes/delete", { id: note.id }),
      }),
    },
  ];
  // Drops the falsy entries, because `flatMap` flattens the empty array away; it also narrows the
  // type to `MenuItem`.
  return items.flatMap((item) => item || []);
}

export function NoteMenuButton({ note, id }: { readonly note: Paragraph; readonly id?: string }) {
  const label = useApp().text("notes/menu", "Note menu");
  return <MenuButton id={id} aria-label={label} items={useNoteMenu(note)} autoFlip />;
}

/** A plus, with a menu once there are categories. */
export function NewNoteButton({ id, isUntitled }: { readonly id?: string; readonly isUntitled?: boolean }) {
  const { text } = useApp();
  // Categories with blank names are left out, so they neither turn the button into a menu nor
  // appear in it. The `category.name!` below relies on this filter.
  const categories = useQuery(":notes/categories").filter(({ name }) => name?.trim());
  const title = text("notes/new", "New note");
  // Shared by both forms, so the id, icon, label and tooltip stay the same when the first category
  // turns the button into a menu.
  const button = {
    id,
    icon: ":ui/plus",
    size: 16,
    "aria-label": title,
    tooltip: { label: title, placement: ":bottom" },
  } as const;
  // With `isUntitled` the title is left out of the event, and `:notes/create` falls back to its
  // own default.
  if (categories.length === 0)
    return <IconButton {...button} small onClick={event(":notes/create", isUntitled ? {} : { title })} />;
  // The first entry creates a note outside any category; the others differ only in the
  // `category-id` they send.
  const items = [
    { label: text("notes/create-new", "Create a new note"), "on-click": event(":notes/create", { title }) },
    { label: text("notes/categories", "Categories"), "header?": true },
    ...categories.map((category) => ({
      key: category.id,
      label: text("notes/create-in-category", "Create '%1' note", [category.name!]),
      "on-click": event(":notes/create", { title, "category-id": category.id }),
    })),
  ];
  return <MenuButton {...button} items={items} menuWidth={256} autoFlip />;
}
