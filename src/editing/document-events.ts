/*
 * Turns editing events into document operations, together with the events that have to run before
 * or after them. Edits from co-writers and undo pass through the same handlers as the writer's
 * own, so flags in the payload decide which side effects, such as moving the caret, are left out.
 * Shortcut numbers are resolved to kinds from the script's elements or the note kinds, and the
 * result goes on as an ordinary change of kind.
 */
import { isUiToggled } from "../core/accessors";
import { flavourId } from "../core/build";
import { type AppEvent, event, handle } from "../core/events";
import type { State } from "../core/state";
import { type Dict, dict, entriesOf, getIn, type Keyword, keys, lookup, merge } from "../data";
import { newParagraph } from "../document/new-paragraph";
import { type OrderPath, paragraphById } from "../document/paragraph";
import type { ParagraphId } from "../document/rich-text";
import type { OperationParams, PathOperation } from "../operations/types";

/** Operations that are events of their own; co-writers and undo bring them as well. */
type OperationEvent<Kind extends keyof OperationParams> = OperationParams[Kind] & {
  readonly "remote?"?: boolean;
  readonly "undo?"?: boolean;
};

declare module "../core/events" {
  interface Events {
    ":change-content": OperationEvent<":change-content">;
    ":remove-paragraphs-after": OperationEvent<":remove-paragraphs-after">;
    /** Gives a paragraph the kind with this shortcut number. */
    ":paragraphs/set-kind-num": {
      readonly "paragraph-id"?: ParagraphId;
      readonly "use-focus?"?: boolean;
      readonly "kind-num": number;
    };
    /** A colon after capitals ends a transition; the next scene follows. */
    ":change-to-transition": {
      readonly "paragraph-id": ParagraphId;
      readonly "order-path": OrderPath;
      readonly offset: number;
    };
    ":outline/refresh-acts": null;
  }
}

const isOwnEdit = (params: { readonly "remote?"?: boolean; readonly "undo?"?: boolean }): boolean =>
  !params["remote?"] && !params["undo?"];

handle(":set-fields", (_, params: OperationEvent<":set-fields">) => {
  // The first key stands for the whole change. A path that begins with `:format` asks for a new
  // layout, while a plain `:act-name` matters only when a co-writer sent it.
  const [first] = keys(params.to);
  const after: AppEvent[] = [];
  if (Array.isArray(first) && first[0] === ":format")
    after.push(event(":layout/recalculate-format", { "reanalyze-draft?": true }));
  if (params["remote?"] && first === ":act-name") after.push(event(":outline/refresh-acts"));
  return { "document-ops": [[":set-fields", params]], "dispatch-after": after };
});

const isTracking = (state: State): boolean => Boolean(getIn(state, [":edit", ":draft", ":tracking-base-id"]));

handle(":remove-paragraphs-after", ({ state }, params) => {
  const anchor = params["after-paragraph-id"];
  const { field, path } = params;
  // While changes are tracked, the paragraph above the removed ones carries a flag that something
  // after it was deleted. A removal at the head of the order has no such paragraph, so nothing is
  // flagged.
  const mark: PathOperation[] =
    anchor && isTracking(state)
      ? [{ p: [":document", ":paragraphs", anchor, ":del-after?"], set: true }]
      : [];
  const after: AppEvent[] = [];
  if (isUiToggled(state, ":search/open?"))
    after.push(event(":search/maybe-rebuild-index", { ops: [[":remove-paragraphs-after", params]] }));
  // The caret was in what goes now. Undo and co-writers leave it to whoever has it.
  if (anchor && isOwnEdit(params)) {
    // The caret goes to the end of the paragraph above the gap, which the removal leaves in place.
    // Without an anchor the focus is not touched here.
    const place = { "paragraph-id": anchor, offset: ":end" as const };
    after.push(
      event(":focus/set", { ...place, ...(path && { "order-path": path }), ...(field && { field }) }),
    );
  }
  return {
    "document-ops": [[":remove-paragraphs-after", params]],
    "apply-ops": mark,
    "dispatch-after": after,
  };
});

/** The kinds of a note by their shortcut numbers from 0. */
const noteKinds: readonly Keyword[] = [
  ":general",
  ":heading-1",
  ":heading-2",
  ":heading-3",
  ":heading-4",
  ":list",
  ":list-numbered",
  ":list-check",
  ":quote",
  ":image",
];

/** The document's kinds by their numbers, with what the writer chose for this script laid over them. */
export function kindsByNumber(state: State, ofNote: boolean): Dict<number, Keyword> {
  const elements = getIn(state, [":edit", ":element-index", ":elements"]);
  const numbered = ofNote
    ? noteKinds.map((kind, number) => [number, kind] as const)
    : Array.from(entriesOf(elements)).flatMap(([kind, element]) => {
        // An element without a numeric `:num` has no shortcut and drops out of the map.
        const number = getIn(element, [":num"]);
        return typeof number === "number" ? [[number, kind as Keyword] as const] : [];
      });
  const scriptId = getIn(state, [":edit", ":draft", ":script-id"]) as string | undefined;
  const chosen = getIn(state, [
    ":current-account",
    ":settings",
    ":key-bindings",
    scriptId ?? "",
    ":kind-nums",
  ]);
  // The writer's choices win number by number, for note kinds too. If `:scene` has 1 by default
  // and the writer gives 1 to `:action`, then 1 means `:action`. A kind that the writer gives a
  // further number keeps its default one as well, unless that number was given away.
  return merge(dict(numbered), chosen as Dict<number, Keyword> | undefined);
}

handle(":paragraphs/set-kind-num", ({ state }, payload) => {
  const { "kind-num": number, "use-focus?": usesFocus } = payload;
  const focus = getIn(state, [":edit", ":text-format-state"]);
  const id = usesFocus
    ? (getIn(focus, [":paragraph-id"]) as ParagraphId | undefined)
    : payload["paragraph-id"];
  const isInNote = getIn(focus, [":focus"]) === ":note";
  // Note kinds count in one build flavour only, and only when the target is the paragraph in
  // focus. A paragraph named in the payload gets the script's kinds even while a note has the
  // focus.
  const ofNote = flavourId === "kestranepro" && Boolean(usesFocus) && isInNote;
  const kind = lookup(kindsByNumber(state, ofNote), number);
  const current = id && paragraphById(state, id)?.kind;
  // An unknown number, a missing paragraph or a kind the paragraph already has ends here without
  // any event.
  if (!id || !kind || !current || kind === current) return;
  return { dispatch: [event(":paragraphs/set-kind", { "paragraph-id": id, kind })] };
});

handle(":change-to-transition", ({ state }, { "paragraph-id": id, "order-path": path, offset }) => {
  // Created ahead of the operations because its id is needed twice: for the insertion and for the
  // caret that moves into the new scene afterwards.
  const scene = newParagraph(":scene");
  const kind = paragraphById(state, id)?.kind;
  return {
    // An edit of its own, so that undo can take back the change of kind and keep the colon.
    "dispatch-first": [event(":change-content", { "paragraph-id": id, change: [{ p: offset, i: ":" }] })],
    "document-ops": [
      [
        ":set-fields",
        { "paragraph-id": id, from: dict([[":kind", kind]]), to: dict([[":kind", ":transition"]]) },
      ],
      [":insert-paragraphs-after", { paragraphs: [scene], path, "after-paragraph-id": id }],
    ],
    "dispatch-after": [event(":focus/set", { "paragraph-id": scene.id, offset: 0 })],
  };
});
