// Menus are built when they open, so that a card or row holds nothing for them.

import { type AppEvent, event, type HandlerContext, handle } from "@client/core/loop/events";
import { mayAct } from "@client/core/records/rights";
import { hasScript, isDocumentFlavour, isNarrowWindow } from "@client/core/state/accessors";
import type { App } from "@client/core/views/view";
import { isForSystemMenu, menuPlace } from "@client/ui/overlays/ContextMenu";
import type { MenuItem } from "@client/ui/overlays/menu-item";
import { isAiEnabled } from "@features/ai/enabled";
import { currentStatuses } from "@features/statuses/queries";
import { StatusView } from "@features/statuses/StatusLabel";
import { type Keyword, lookup, nameOf } from "@model/data";
import { effectiveFormat } from "@model/document/document-format";
import { type Paragraph, paragraphById } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { isBeat, startsAct } from "@model/outline/cards";
import {
  columnOf,
  type Ids,
  isOnBoard,
  linkedParagraph,
  sectionsOf,
  subBeatIds,
} from "@model/outline/outline";
import { statusList } from "@model/statuses/statuses";
import type { MouseEvent } from "react";
import { selectedBeats } from "../board/shown-beats";
import { AssigneeList } from "../cards/AssigneeList";
import { shownLayout } from "../edits";
import { blockKinds, lineCountOf, lossOf, setHeadingKind } from "./beat-events";
import { cardMoves, columnMoves, hasTitleBeats } from "./move-entries";
import { hiddenUnder } from "./sub-beat-events";

type OfBeat = { readonly "beat-id": ParagraphId };
type Entry = MenuItem | false | undefined;
type Builder = (context: HandlerContext, beat: Paragraph) => readonly Entry[];

declare module "@client/core/loop/events" {
  interface Events {
    ":outline/open-menu": OfBeat & { readonly menu: BeatMenu } & ReturnType<typeof menuPlace>;
    ":outline.beats/set-heading-kind": OfBeat & { readonly kind: Keyword };
    ":board/edit-beat-in-private-copy": OfBeat;
    ":board/edit-beat-in-shared-copy": OfBeat;
    ":board/edit-beat-with-ai": OfBeat;
  }
}

const separator: MenuItem = { label: ":separator" };

const entry = (label: string, click: AppEvent, more?: Partial<MenuItem>): Entry => ({
  label,
  "on-click": click,
  ...more,
});

function submenu(label: string, entries: readonly Entry[], more?: Partial<MenuItem>): Entry {
  const items = entries.filter(Boolean);
  return items.length > 0 && { label, popover: { items }, ...more };
}

/** Without lines at the ends or beside each other. */
function tidied(entries: readonly Entry[]): readonly MenuItem[] {
  const items: MenuItem[] = [];
  for (const item of entries)
    if (item && (item !== separator || (items.at(-1) ?? separator) !== separator)) items.push(item);
  return items.at(-1) === separator ? items.slice(0, -1) : items;
}

export const kindIcon = (kind: Keyword | undefined): Keyword =>
  kind && kind !== ":general" && blockKinds.includes(kind) ? `:elements/${nameOf(kind)}` : ":elements/text";

const kindEntries: Builder = ({ state }, { id }) =>
  blockKinds.map((kind) => {
    const label = lookup(effectiveFormat(state).elements, kind)?.label ?? nameOf(kind);
    return entry(label, event(":outline.beats/set-heading-kind", { "beat-id": id, kind }), {
      icon: kindIcon(kind),
    });
  });

handle(":outline.beats/set-heading-kind", ({ state }, { "beat-id": id, kind }) =>
  setHeadingKind(state, id, kind),
);

const statusEntries: Builder = ({ state }, beat) =>
  statusList(currentStatuses(state), ":beat").map((status) => ({
    key: status.status,
    label: <StatusView status={status} />,
    "select?": true,
    "active?": status.status === (beat.status ?? ":not-started"),
    "on-click": event(":cards/set-status", { "paragraph-id": beat.id, status: status.status }),
  }));

function branchEntry({ state, text }: HandlerContext, id: ParagraphId): Entry {
  const of = { "beat-id": id };
  return (
    Boolean(state.edit?.draft?.master) &&
    submenu(
      text("board/edit-in-copy", "Edit Beat in Branch Copy"),
      [
        entry(text("board/private-copy", "Private copy"), event(":board/edit-beat-in-private-copy", of)),
        entry(text("board/shared-copy", "Share with others"), event(":board/edit-beat-in-shared-copy", of)),
        isAiEnabled(state) &&
          isDocumentFlavour(state) &&
          entry(text("ai/edits-title", "AI edits"), event(":board/edit-beat-with-ai", of)),
      ],
      { icon: ":snapshots/branch" },
    )
  );
}

const suggestEntry = ({ state, text }: HandlerContext, id: ParagraphId): Entry =>
  isAiEnabled(state) &&
  entry(
    text("board/suggest-for-beat", "AI suggestions for sub-chapters"),
    event(":ai.outlining/suggest-for-beat", { "beat-id": id }),
    { icon: ":ui/sparkle" },
  );

const setActName = (id: ParagraphId, name: string | null) =>
  event(":outline/set-act-name", { "beat-id": id, "act-name": name });
const remove = (id: ParagraphId, keepsScript = false) =>
  event(":outline.beats/remove", { "beat-id": id, "keep-script?": keepsScript });
const toInbox = (id: ParagraphId) => event(":outline.beats/disconnect", { "beat-id": id });

const removeBreakEntry = ({ state, text }: HandlerContext, id: ParagraphId): Entry =>
  entry(
    state.edit?.["bible?"]
      ? text("board/remove-episode-break", "Remove episode break")
      : text("board/remove-act-break", "Remove act break"),
    setActName(id, null),
  );

const removeColumnEntry = ({ text }: HandlerContext, id: ParagraphId): Entry =>
  entry(
    text("board/remove-act", "Remove act and beats"),
    event(":board/remove-act-and-beats", { "beat-id": id }),
  );

function lossDescription(context: HandlerContext, ids: Ids): string | undefined {
  const { state, text } = context;
  const going = sectionsOf(state, ids);
  if (isDocumentFlavour(state))
    return lossOf(context, text("board/removes-content", "This will remove content from your script"), going);
  const lines = lineCountOf(state, going);
  return lines > ids.length
    ? lossOf(context, text("board/remove-lines", "Remove %1 lines of your script", [lines]), going)
    : undefined;
}

const removalEntries: Builder = (context, beat) => {
  const { state, text } = context;
  const { id } = beat;
  const isEpisode = state.edit?.["bible?"];
  const isBlock = isDocumentFlavour(state);
  return [
    entry(text("board/to-inbox", "Move beat to inbox"), toInbox(id)),
    isEpisode
      ? entry(text("board/remove-beat", "Remove beat"), remove(id))
      : entry(text("board/remove-section", "Remove script section"), remove(id), {
          description: lossDescription(context, [id]),
        }),
    !isEpisode &&
      entry(text("board/remove-keep-section", "Remove beat, keep script section"), remove(id, true)),
    isBlock && startsAct(beat) && removeBreakEntry(context, id),
    isBlock && !isEpisode && removeColumnEntry(context, id),
  ];
};

function actEntry(context: HandlerContext, beat: Paragraph): Entry {
  const { state, text } = context;
  const look = { icon: ":phosphor/columns-plus-right" } as const;
  if (startsAct(beat)) return !isDocumentFlavour(state) && removeBreakEntry(context, beat.id);
  if (state.edit?.["bible?"]) {
    const label = text("board/begin-episode", "Make beginning of new episode");
    return entry(label, setActName(beat.id, text("board/new-episode", "New Episode")), look);
  }
  const name = isDocumentFlavour(state)
    ? text("board/new-column", "New column")
    : text("board/new-act", "New Act");
  return entry(text("board/begin-act", "Make beginning of act"), setActName(beat.id, name), look);
}

function groupingEntry({ state, text }: HandlerContext, { id, sequence }: Paragraph): Entry {
  if (isDocumentFlavour(state)) {
    const isHiding = hiddenUnder(state, id).length > 0;
    const label = isHiding
      ? text("board/show-sub-beats", "Show sub beats")
      : text("board/hide-sub-beats", "Hide sub beats");
    return (
      (isHiding || subBeatIds(state, id).length > 0) &&
      entry(label, event(":outline.beats/toggle-sub-beats", { "beat-id": id }), { icon: ":phosphor/eye" })
    );
  }
  const setName = (name: string | null) =>
    event(":outline/set-sequence-name", { "beat-id": id, "sequence-name": name });
  return sequence
    ? entry(text("board/remove-sequence", "Remove sequence"), setName(null))
    : entry(
        text("board/begin-sequence", "Make beginning of sequence"),
        setName(text("board/new-sequence-name", "New Sequence")),
      );
}

const selectionEntries: Builder = (context) => {
  const { state, text } = context;
  const isEpisode = state.edit?.["bible?"];
  return [
    entry(text("board/beats-to-inbox", "Move beats to inbox"), event(":outline.beats/disconnect-selected")),
    entry(
      isEpisode
        ? text("board/remove-beats", "Remove beats")
        : text("board/remove-sections", "Remove script sections"),
      event(":outline.beats/remove-selected", {}),
      { description: lossDescription(context, selectedBeats(state)) },
    ),
    !isEpisode &&
      entry(
        text("board/remove-keep-sections", "Remove beats, keep script section"),
        event(":outline.beats/remove-selected", { "keep-script?": true }),
      ),
  ];
};

const moveEntry = ({ text }: HandlerContext, entries: readonly Entry[]): Entry =>
  submenu(text("move", "Move"), entries, { icon: ":beats/move" });

const cardEntries: Builder = (context, beat) => {
  const { state, text } = context;
  const { id } = beat;
  if (!isOnBoard(state, id))
    return [
      moveEntry(context, cardMoves(context, id)),
      entry(text("board/remove-beat", "Remove beat"), remove(id, true), { icon: ":ui/trash" }),
    ];
  if (selectedBeats(state).includes(id)) return selectionEntries(context, beat);
  const isDocument = isDocumentFlavour(state);
  const icon = kindIcon(linkedParagraph(state, id)?.kind);
  const isColumn = hasTitleBeats(state) && columnOf(state, id)[0] === id;
  return [
    moveEntry(context, isColumn ? columnMoves(context, id) : cardMoves(context, id)),
    isDocument &&
      submenu(text("board/change-element", "Change element"), kindEntries(context, beat), { icon }),
    separator,
    branchEntry(context, id),
    suggestEntry(context, id),
    separator,
    submenu(text("board/remove-beat", "Remove beat"), removalEntries(context, beat), { icon: ":ui/trash" }),
    !isDocument &&
      !beat.role &&
      Boolean(beat.title?.t.trim()) &&
      entry(
        text("board/add-role", "Add structure role"),
        event(":outline.beats/add-structure-role", { "beat-id": id }),
      ),
    actEntry(context, beat),
    groupingEntry(context, beat),
  ];
};

const columnEntries: Builder = (context, beat) => {
  const { state, text } = context;
  const of = { "beat-id": beat.id };
  const move = moveEntry(context, columnMoves(context, beat.id));
  if (state.edit?.["bible?"])
    return [
      move,
      entry(text("board/remove-episode", "Remove episode"), event(":board/remove-episode", of)),
      // It is made in the project, as its schedule is.
      mayAct(state, ":projects/create-schedule") === true &&
        entry(
          text("board/create-episode-script", "Create episode script"),
          event(":scripts.new/episodes-prompt", { "episode-id": beat.id }),
        ),
    ];
  if (isDocumentFlavour(state)) return cardEntries(context, beat);
  return [move, startsAct(beat) && removeBreakEntry(context, beat.id), removeColumnEntry(context, beat.id)];
};

const treatmentEntries: Builder = (context, beat) => {
  const { state, text } = context;
  const { id } = beat;
  const start = entry(
    text("board/start-beat", "Start new beat"),
    event(":outline/add-beat", { "beat-id": id }),
  );
  return state.edit?.["bible?"]
    ? [
        entry(text("board/to-inbox", "Move beat to inbox"), toInbox(id)),
        entry(text("board/delete-beat", "Delete beat"), remove(id, true)),
        start,
      ]
    : [
        startsAct(beat) && removeBreakEntry(context, id),
        start,
        entry(text("board/delete-keep-script", "Delete beat, keep script"), remove(id, true)),
      ];
};

const detailEntries: Builder = (context, beat) => {
  const { text } = context;
  const { id } = beat;
  return [
    separator,
    entry(
      text("board/tags", "Tags"),
      event(":cards/open-autocompleter", { "paragraph-id": id, "sidebar?": true }),
      {
        icon: ":beats/hash",
      },
    ),
    {
      label: text("board/add-assignee", "Add assignee"),
      icon: ":ui/users",
      popover: () => <AssigneeList beatId={id} />,
    },
    submenu(text("board/set-status", "Set status"), statusEntries(context, beat), {
      icon: ":ui/status_spinner",
    }),
    separator,
    submenu(
      text("board/remove-beat-title", "Remove Beat"),
      [
        entry(text("board/disconnect", "Disconnect and move to inbox"), toInbox(id)),
        entry(
          text("board/stash-section", "Stash script section"),
          event(":board/drop-beat", { "from-id": id, "inbox?": true }),
        ),
        entry(text("board/delete-keep-section", "Delete beat, keep script section"), remove(id, true)),
        entry(text("board/delete-with-section", "Delete beat and script section"), remove(id), {
          description: lossDescription(context, [id]),
        }),
      ],
      { icon: ":ui/trash" },
    ),
  ];
};

const contentsEntries: Builder = (context, beat) => {
  const { state, text } = context;
  const { id } = beat;
  const mayWrite = state.topic?.[0] === ":drafts" && !state.edit?.["readonly?"];
  const isSeason = state.edit?.["bible?"];
  if (!isOnBoard(state, id))
    return [mayWrite && entry(text("delete", "Delete"), remove(id), { icon: ":ui/trash" })];
  const select = event(":nav-outline/select-item", { "beat-id": id, "open?": true });
  const reading = [
    !isSeason &&
      (mayWrite || Boolean(beat["note-id"])) &&
      entry(text("board/open-note", "Open note"), event(":outline/open-card-note", { "card-id": id }), {
        icon: ":cards/note",
      }),
    !isNarrowWindow(state) &&
      entry(
        text("board/open-in-board", "Open beat in board"),
        event(":outline/open-card", { "card-id": id, "show-board?": true }),
        { icon: ":beats/board" },
      ),
    separator,
    mayWrite && !isDocumentFlavour(state) && entry(text("edit", "Edit"), select, { icon: ":ui/edit" }),
    hasScript(state) &&
      entry(text("board/focus-script", "Focus script on beat"), event(":page/mask", { "item-id": id }), {
        icon: ":sidebar/focus",
      }),
  ];
  if (!mayWrite) return reading;
  return [
    ...reading,
    entry(
      text("board/add-below", "Add beat below"),
      event(":outline/add-beat", { "beat-id": id, "force-connect?": true }),
      { icon: ":ui/plus" },
    ),
    separator,
    branchEntry(context, id),
    shownLayout(state) && suggestEntry(context, id),
    ...(isSeason ? [] : detailEntries(context, beat)),
  ];
};

const menus = {
  ":card": cardEntries,
  ":column": columnEntries,
  ":treatment": treatmentEntries,
  ":contents": contentsEntries,
  ":kind": kindEntries,
  ":status": (context, beat) => [
    { label: context.text("draft/status", "Status"), "header?": true },
    ...statusEntries(context, beat),
  ],
} as const satisfies Record<string, Builder>;

type BeatMenu = ":card" | ":column" | ":treatment" | ":contents" | ":kind" | ":status";

handle(":outline/open-menu", (context, { "beat-id": id, menu, ...place }) => {
  const beat = paragraphById(context.state, id);
  const items = isBeat(beat) ? tidied(menus[menu](context, beat)) : [];
  return items.length > 0
    ? { "dispatch-after": [event(":ui/context-menu", { ...place, items })] }
    : undefined;
});

export const menuOpener =
  (dispatch: App["dispatch"], id: ParagraphId, menu: BeatMenu) => (click: MouseEvent) => {
    if (isForSystemMenu(click)) return;
    click.preventDefault();
    click.stopPropagation();
    dispatch(event(":outline/open-menu", { "beat-id": id, menu, ...menuPlace(click) }));
  };
