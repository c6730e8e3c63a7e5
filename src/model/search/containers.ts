import { equal, type Keyword } from "@model/data";
import {
  childOrder,
  type HoldsDocument,
  mainOrder,
  type OrderPath,
  orderIds,
  orderParagraphs,
} from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { beatsPath } from "@model/outline/cards";
import { beatAndInboxOrder } from "@model/outline/outline";

export type ContainerType =
  ":comments" | ":main-doc" | ":notes" | ":stash" | ":alternates" | ":footnotes" | ":board";

/** One list of paragraphs, such as the body of a note. */
type List = {
  readonly title: string;
  /** Of its own, beside the title. */
  readonly name?: string;
  readonly "order-path": OrderPath;
  /** The note, stash item or paragraph that owns the list. */
  readonly "paragraph-id"?: ParagraphId;
  /** Somebody else's words, which are found but never replaced. */
  readonly "fixed?"?: boolean;
};

export type SearchParent = List & { readonly "container-type": ContainerType; readonly icon: Keyword };

/** A kind of place that is searched; each has a tab. */
type SearchContainer = {
  readonly type: ContainerType;
  readonly label: readonly [key: string, english: string];
  readonly icon: Keyword;
  readonly app?: string;
  readonly lists: (state: HoldsDocument) => readonly List[];
};

const TITLE_LETTERS = 64;

const titled = (title: string, name: string | undefined) => ({ title, ...(name?.trim() && { name }) });

const boardList = (title: string, key: Keyword): List => ({
  title,
  "order-path": [":document", ":outline", key],
});

const notes = (state: HoldsDocument): readonly List[] =>
  orderParagraphs(state, [":document", ":notes"]).map((note) => ({
    ...titled("Note", note.title?.t),
    "order-path": childOrder(note.id),
    "paragraph-id": note.id,
    "fixed?": note["note-type"] === ":source-content",
  }));

const stashItems = (state: HoldsDocument): readonly List[] =>
  orderParagraphs(state, [":document", ":stash"]).map((item) => ({
    ...titled("Stash", item["stash-title"]),
    "order-path": childOrder(item.id),
    "paragraph-id": item.id,
  }));

const alternates = (state: HoldsDocument): readonly List[] =>
  orderParagraphs(state)
    .filter(({ alts }) => alts?.length)
    .map(({ id, content }) => ({
      ...titled("Alternates", content?.t.slice(0, TITLE_LETTERS)),
      "order-path": [":document", ":paragraphs", id, ":alts"],
      "paragraph-id": id,
    }));

/** Comments are no part of the document, so the window lists them itself. */
export const commentsContainer: SearchContainer = {
  type: ":comments",
  label: ["comments", "comments"],
  icon: ":cards/comment",
  lists: () => [],
};

const containers: readonly SearchContainer[] = [
  commentsContainer,
  {
    type: ":main-doc",
    label: ["script", "Script"],
    icon: ":desk/scripts",
    lists: () => [{ title: "Script", "order-path": mainOrder }],
  },
  { type: ":notes", label: ["sidebar/notes", "Notes"], icon: ":sidebar/note", lists: notes },
  { type: ":stash", label: ["sidebar/stash", "Stash"], icon: ":sidebar/stash", lists: stashItems },
  {
    type: ":alternates",
    label: ["alternates", "Alternates"],
    icon: ":elements/alternate",
    lists: alternates,
  },
  {
    type: ":footnotes",
    label: ["footnotes", "Footnotes"],
    icon: ":format/footnote",
    app: "plumetta",
    lists: () => [{ title: "Footnotes", "order-path": [":document", ":footnotes"] }],
  },
  {
    type: ":board",
    label: ["top-nav.views/blocks", "Blocks"],
    icon: ":sidebar/outline",
    app: "plumetta",
    lists: () => [boardList("Blocks", ":beats")],
  },
  {
    type: ":board",
    label: ["search/board", "Board"],
    icon: ":sidebar/outline",
    app: "kestranepro",
    lists: () => [
      boardList("Board – Beats", ":beats"),
      boardList("Board – Storylines", ":plots"),
      boardList("Board – Characters", ":characters"),
      boardList("Board – Locations", ":locations"),
    ],
  },
];

export const searchContainers = (app: string | undefined): readonly SearchContainer[] =>
  containers.filter((container) => !container.app || container.app === app);

export const searchParents = (state: HoldsDocument, app: string | undefined): readonly SearchParent[] =>
  searchContainers(app).flatMap(({ type, icon, lists }) =>
    lists(state).map((list) => ({ ...list, "container-type": type, icon })),
  );

/** What a list holds, in the order in which writers see it. */
export const listedIds = (state: HoldsDocument, { "order-path": path }: SearchParent) =>
  equal(path, beatsPath) ? beatAndInboxOrder(state) : orderIds(state, path);

/** Every paragraph that a search looks at, in the order of the results. */
export const searchedIds = (state: HoldsDocument, app: string | undefined): readonly ParagraphId[] =>
  searchParents(state, app).flatMap((parent) => listedIds(state, parent));
