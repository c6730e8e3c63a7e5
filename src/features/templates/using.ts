import type { Effects } from "@client/core/loop/effects";
import { type AppEvent, event, handle } from "@client/core/loop/events";
import { mayAct } from "@client/core/records/rights";
import { editedScriptId } from "@client/core/records/script-records";
import { uiSetting } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { closesWithScreen } from "@client/ui/overlays/with-screen";
import { dict, entries, isEmptyMap, merge, type Path } from "@model/data";
import type { PlaceholderData } from "@model/document/placeholders";
import type { ParagraphId } from "@model/document/rich-text";
import { asImported } from "@model/journal/changes-text";
import { formatOf } from "@model/templates/template";
import { formatOperations, templateOperations, type UsedTemplate } from "@model/templates/use-template";
import { findTemplate } from "./lists";

declare module "@client/core/state/state" {
  interface EditState {
    /** What has been typed into the prompt for a template's placeholders. */
    readonly "template-data"?: PlaceholderData | null;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    /** Adds a template's beats, notes and text to the open document, as one step of undo. */
    ":templates/import": {
      readonly "template-id": string;
      readonly "template-data"?: PlaceholderData;
      /** The note that takes in the template's root note. */
      readonly "note-id"?: ParagraphId;
    };
    /** Applies the template that the setting `:template-to-apply` names. */
    ":templates/apply-format": null;
    ":scripts.new/set-template-data": { readonly data: PlaceholderData };
    ":scripts.new/with-template-data": { readonly "skip-data?"?: boolean };
    ":scripts.new/close-template-data": null;
  }
}

const flash = (message: string) => event(":notifications/flash", { message, "disappear-after": 3000 });

function categoryEvents(state: State, { categories }: UsedTemplate): readonly AppEvent[] {
  const scriptId = editedScriptId(state);
  if (!scriptId || isEmptyMap(categories) || !mayAct(state, ":scripts/update")) return [];
  const overrides = dict<Path, unknown>(
    Array.from(entries(categories), ([id, category]) => [[":notes", ":categories", id], category]),
  );
  return [event(":scripts/update-info", { "script-id": scriptId, overrides })];
}

const noteEvents = ({ hasNotes, rootNoteId }: UsedTemplate): readonly AppEvent[] =>
  hasNotes
    ? [
        event(":sidebar/open", { tab: ":notes", "pin?": true }),
        event(":notes/show-list", {}),
        ...(rootNoteId ? [event(":notes/select", { id: rootNoteId, focus: ":title-end" })] : []),
      ]
    : [];

handle(":templates/import", ({ state, text }, request): Effects | undefined => {
  if (!state.document) return undefined;
  const structure = findTemplate(state, request["template-id"])?.info?.structure ?? {};
  const used = templateOperations(state.document, structure, {
    app: state.app,
    data: request["template-data"],
    noteId: request["note-id"],
  });
  if (used.operations.length === 0) {
    const message = text("templates/import-failed", "Import failed");
    return {
      dispatch: [event(":notifications/show", { kind: ":error", message, "contact-support?": true })],
    };
  }
  return {
    "document-ops": used.operations.map(asImported),
    "dispatch-after": [
      flash(text("templates/imported", "Template Imported!")),
      ...categoryEvents(state, used),
      ...noteEvents(used),
    ],
  };
});

handle(":templates/apply-format", ({ state, text }): Effects | undefined => {
  const template = findTemplate(state, uiSetting(state, ":template-to-apply"));
  if (!template || !state.document) return undefined;
  const format = formatOf(template);
  if (!format) {
    const message = text("templates/no-format", "This template has no format. Nothing was changed.");
    return { dispatch: [event(":notifications/show", { kind: ":warn", message, "disappear-after": 5000 })] };
  }
  return {
    "document-ops": formatOperations(state.document, format),
    "dispatch-after": [
      event(":layout/recalculate-format", { "reanalyze-draft?": true }),
      flash(text("templates/applied", "Template applied!")),
    ],
  };
});

export const dataPromptFlag = closesWithScreen(":script/template-data-prompt?");

const dataPath = [":edit", ":template-data"] as const;

const closing = (...next: readonly AppEvent[]): Effects => ({
  "apply-ops": [setAt(dataPath, null)],
  "dispatch-after": [event(":ui/toggle-off", { flag: dataPromptFlag }), ...next],
});

handle(":scripts.new/set-template-data", ({ state }, { data }) => ({
  "apply-ops": [setAt(dataPath, merge(state.edit?.["template-data"], data))],
}));

handle(":scripts.new/with-template-data", ({ state }, payload) => {
  const { template, "project-id": projectId } = state["desk/state"]?.["scripts.new/meta-data"] ?? {};
  if (!template) return closing();
  const data = (!payload?.["skip-data?"] && state.edit?.["template-data"]) || dict<string, string>();
  return closing(event(":scripts.new/create", { template, "project-id": projectId, "template-data": data }));
});

// The dialog that has led here keeps what was typed into it.
handle(":scripts.new/close-template-data", ({ state }) =>
  state["desk/state"]?.["scripts/new"]?.["open?"] ? closing() : closing(event(":scripts.new/cancel")),
);
