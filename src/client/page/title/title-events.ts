import { eventList } from "@client/core/loop/event-list";
import { event, handle } from "@client/core/loop/events";
import { editedScript, editedScriptId } from "@client/core/records/script-records";
import { isDocumentFlavour } from "@client/core/state/accessors";
import { setAt, setKeysAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { query } from "@client/core/views/queries";
import { toText } from "@client/editing/scrolling/to-text";
import { dict, lookup, type Path } from "@model/data";

export const TITLE_FIELD_ID = "title-page-title";

export type TitleBox = ":source" | ":contact-left" | ":contact";

/** The panel in which a box of the title page is edited; it is closed without a field. */
type PlaceholderInput = {
  readonly field?: TitleBox;
  readonly value?: string;
  /** What was stored of it last, or stood there before. */
  readonly from?: string;
  readonly "cursor-offset"?: number;
  /** Another value rebuilds the text area. */
  readonly "refresh-key"?: number;
};

declare module "@client/core/state/state" {
  interface EditState {
    readonly "page/placeholder-input"?: PlaceholderInput;
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":page/placeholder-input": () => PlaceholderInput | undefined;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    /** A double click opens the settings of headers and footers. */
    ":page/header-click": null;
    ":page/open-placeholder-input": { readonly field: TitleBox };
    ":page/close-placeholder-input": null;
    ":page/placeholder-input-move-cursor": { readonly "cursor-offset": number };
    ":page/set-placeholder-input-value": { readonly value: string; readonly from?: string };
    ":page/refresh-placeholder-input": null;
    ":page/insert-placeholder": { readonly placeholder: string };
    ":page/set-title-image": { readonly "image-id"?: string };
    ":page/remove-title-image": null;
    ":page/title-image-upload-failed": { readonly "mutation/error"?: string };
  }
}

const inputPath = [":edit", ":page/placeholder-input"] as const;

query(":page/placeholder-input", () => inputPath);

handle(":doc-menu/scroll-to-title", () => ({
  "scroll-into-view": { "scroll-top": 0 },
  dispatch: [event(":page/update-window", { "scroll-top": 0, "force?": true })],
}));

handle(":doc-menu/edit-title-page", ({ state }) => ({
  "dispatch-first": [event(":focus/blur")],
  "focus-field": TITLE_FIELD_ID,
  dispatch: [
    ...eventList(toText(state, { "keep-scroll?": true })),
    event(":doc-menu/toggle", { "open?": true }),
    event(":doc-menu/scroll-to-title"),
  ],
}));

handle(":page/header-click", ({ state }) =>
  isDocumentFlavour(state) ? undefined : { dispatch: [event(":doc-menu/toggle-headers")] },
);

/** Saves values by their paths inside the title page of the open script, and what a typed text was before. */
function saveTitlePage(state: State, ...values: readonly (readonly [Path, unknown, from?: string])[]) {
  const id = editedScriptId(state);
  const at = (path: Path): Path => [":title-page", ...path];
  const overrides = dict(values.map(([path, value]) => [at(path), value] as const));
  const typed = values.flatMap(([path, , from]) => (from === undefined ? [] : [[at(path), from] as const]));
  const change = { overrides, "typed-from": dict(typed) };
  return id
    ? [
        event(":scripts/update-info", { "script-id": id, ...change }),
        event(":undo/changed-beside", { what: ":title-page" }),
      ]
    : [];
}

const setInInput = (changes: PlaceholderInput) => ({ "apply-ops": setKeysAt(inputPath, changes) });

handle(":page/open-placeholder-input", ({ state }, { field }) => {
  const value = lookup(editedScript(state)?.info?.["title-page"], field)?.t ?? "";
  return { "apply-ops": [setAt(inputPath, { field, value, from: value })] };
});
handle(":page/close-placeholder-input", () => ({ "apply-ops": [setAt(inputPath, {})] }));
handle(":page/placeholder-input-move-cursor", (_, at) => setInInput(at));
handle(":page/set-placeholder-input-value", (_, typed) => setInInput(typed));
handle(":page/refresh-placeholder-input", ({ now }) => setInInput({ "refresh-key": now }));

handle(":page/insert-placeholder", ({ state }, { placeholder }) => {
  const {
    field,
    value = "",
    from = value,
    "cursor-offset": offset = value.length,
  } = state.edit?.["page/placeholder-input"] ?? {};
  if (!field) return;
  const changed = value.slice(0, offset) + placeholder + value.slice(offset);
  return {
    ...setInInput({ from: changed }),
    dispatch: [
      ...saveTitlePage(state, [[field, ":t"], changed, from]),
      event(":page/placeholder-input-move-cursor", { "cursor-offset": offset + placeholder.length }),
      event(":page/set-placeholder-input-value", { value: changed }),
      event(":page/refresh-placeholder-input"),
    ],
  };
});

handle(":page/set-title-image", ({ asked }, { "image-id": imageId }) => ({
  dispatch: saveTitlePage(asked, [[":image-id"], imageId], [[":image-script-id"], editedScriptId(asked)]),
}));
handle(":page/remove-title-image", ({ state }) => ({
  dispatch: saveTitlePage(state, [[":image-id"], null]),
}));
handle(":page/title-image-upload-failed", ({ text }, { "mutation/error": error }) => ({
  dispatch: [
    event(":notifications/show", {
      kind: ":error",
      message: error ?? text("title/upload-error", "Error uploading image."),
    }),
  ],
}));
