/*
 * Turns document-menu events into effects: writes under `:edit`, further events, and one kind of
 * analyzer request. Opening the layout adjustment clears the last result and asks for a new one;
 * applying it closes the panel and sends the proposed values on as a single `:set-fields`. The
 * element events write to `:custom-elements` and then move the selection through
 * `:doc-menu/switch-kind`. `:document/index` derives the lists of element kinds from the document,
 * and is sent again after changes to the custom elements or the format.
 */
import type { Effects } from "@client/core/loop/effects";
import { event, handle } from "@client/core/loop/events";
import { afterChangesOf } from "@client/core/loop/path-watchers";
import { editedScript } from "@client/core/records/script-records";
import { isDocumentFlavour } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import { type PanelToggle, toggleDocMenuPanel } from "@client/editing/doc-menu-toggle";
import { dict, entries, getIn, type Keyword } from "@model/data";
import { effectiveFormat } from "@model/document/document-format";
import type { ElementChoice } from "@model/document/element-kinds";
import { customElementChoices, elementChoices, templateOf } from "@model/document/kinds-by-template";
import type { Field } from "@model/document/rich-text";
import { pageTarget } from "@model/formats/format-values";

declare module "@client/editing/doc-menu-toggle" {
  interface DocMenu {
    /** The panel of the tweaks that bring a script to its page target. */
    readonly "cheat-open?"?: boolean;
    readonly "collabs-open?"?: boolean;
    /** The kind whose format is edited, or `:numbers`. */
    readonly "current-kind"?: Keyword;
  }
}

/**
 * `index` is absent until `:document/index` has been handled, so whoever reads it must cope with
 * undefined.
 */
declare module "@client/core/state/state" {
  interface EditState {
    readonly "doc-bar"?: { readonly "shown?"?: boolean };
    readonly index?: {
      readonly "default-template": Keyword;
      readonly elements: readonly ElementChoice[];
      readonly "custom-elements": readonly ElementChoice[];
    };
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    ":doc-bar/in": null;
    ":doc-bar/out": null;
    ":doc-menu/toggle-panel": PanelToggle;
    ":doc-menu/toggle-cheat": Pick<PanelToggle, "close?">;
    ":doc-menu/apply-cheat": null;
    ":doc-menu/switch-kind": { readonly kind: Keyword };
    ":doc-menu/create-element": null;
    /** The element stays in the document, so that its paragraphs keep their format. */
    ":custom-element/delete": { readonly "element-id": Keyword; readonly "switch-to": Keyword };
    ":doc-menu/open-doc-settings": null;
    /** Works out the element kinds of the open document anew. */
    ":document/index": null;
  }
}

handle(":doc-bar/in", () => ({ "apply-ops": [setAt([":edit", ":doc-bar", ":shown?"], true)] }));
handle(":doc-bar/out", () => ({ "apply-ops": [setAt([":edit", ":doc-bar", ":shown?"], false)] }));

handle(":doc-menu/toggle-panel", ({ state }, how) => toggleDocMenuPanel("collabs-open?", state, how));

handle(":doc-menu/toggle-cheat", ({ state }, how) => {
  // With `close?` this is false whatever the state, so a repeated close can't reopen the panel.
  // Without it the flag flips, and an absent flag counts as closed.
  const opens = !how?.["close?"] && !state.edit?.["doc-menu"]?.["cheat-open?"];
  const target = pageTarget(editedScript(state)?.info?.["page-target"]);
  // The old result is cleared on closing as well as on opening, so that the panel can't show
  // figures from an earlier run. Only opening asks the analyzer, with the page target of the
  // edited script.
  return {
    "apply-ops": [
      setAt([":edit", ":doc-menu", ":cheat-open?"], opens),
      setAt([":edit", ":analysis", ":cheats"], null),
    ],
    dispatch: [event(":ui/toggle-off", { flag: ":settings/modal-open?" })],
    analyzer: opens ? [[":analyzer.cheat/calculate", { target }]] : [],
  };
});

handle(":doc-menu/apply-cheat", ({ state }) => {
  // Taken from the state before the dispatched close below sets `:cheats` to null.
  const changes = [...entries(state.edit?.analysis?.cheats?.changes)];
  // Builds one side of the change. Both sides go through it, so they have the same paths, each put
  // below `:format`: a path `[a, b]` becomes `[":format", a, b]`.
  const fields = (valueIn: (path: readonly Keyword[], value: number) => unknown) =>
    dict<Field, unknown>(changes.map(([path, value]) => [[":format", ...path], valueIn(path, value)]));
  const format = effectiveFormat(state);
  // `from` holds what the effective format has now, with null where it has nothing; `to` holds the
  // proposed numbers.
  const change = { from: fields((path) => getIn(format, path) ?? null), to: fields((_, value) => value) };
  return {
    dispatch: [
      event(":doc-menu/toggle-cheat", { "close?": true }),
      ...(changes.length > 0 ? [event(":set-fields", change)] : []),
    ],
  };
});

handle(":doc-menu/toggle-headers", () => ({
  dispatch: [event(":doc-menu/open-panel", { kind: ":headers-footers" })],
}));

handle(":doc-menu/open-doc-settings", ({ state }) => ({
  dispatch: [
    isDocumentFlavour(state)
      ? event(":settings/open", { tab: ":document/layout", "open?": true })
      : event(":doc-menu/open-panel", { kind: ":info" }),
  ],
}));

handle(":doc-menu/switch-kind", ({ state, text }, { kind }): Effects => {
  // `:numbers` is let through only in the master draft. Elsewhere the current kind stays as it was
  // and a warning is shown; other kinds are not checked.
  if (kind !== ":numbers" || state.edit?.draft?.master)
    return { "apply-ops": [setAt([":edit", ":doc-menu", ":current-kind"], kind)] };
  const message = text("numbers/alt-draft", "Numbers can only be assigned in the main draft.");
  return { dispatch: [event(":notifications/show", { kind: ":warn", message })] };
});

const setField = (path: readonly string[], value: unknown) =>
  event(":set-fields", { to: dict<Field, unknown>([[path, value]]) });

handle(":doc-menu/create-element", ({ newId }) => {
  // A keyword can't begin with a digit.
  const kind: Keyword = `:e${newId().slice(0, 7)}`;
  // An id starting `3fa85f64` gives `:e3fa85f6`. The element is listed before the switch, so that
  // the kind exists when it is selected.
  return {
    dispatch: [
      setField([":custom-elements", kind], { kind, "custom?": true }),
      event(":doc-menu/switch-kind", { kind }),
    ],
  };
});

// Only `:deleted-at` is written, below the element's own path. The caller names the kind to show
// next, which moves the selection off the deleted one.
handle(":custom-element/delete", ({ now }, { "element-id": id, "switch-to": kind }) => ({
  dispatch: [
    setField([":custom-elements", id, ":deleted-at"], new Date(now)),
    event(":doc-menu/switch-kind", { kind }),
  ],
}));

handle(":document/index", ({ state }) => {
  const flavour = state["env-info"]?.app;
  // `templateOf` gets no format here, so the default template follows from the flavour alone and
  // not from what the document has chosen.
  const set = {
    "default-template": templateOf(undefined, flavour),
    elements: elementChoices(state.document, flavour),
    "custom-elements": customElementChoices(state.document?.["custom-elements"]),
  };
  return { "apply-ops": [setAt([":edit", ":index"], set)] };
});

afterChangesOf(
  [
    [":document", ":custom-elements"],
    [":document", ":format"],
  ],
  event(":document/index"),
);
