import { type AppEvent, event, handle } from "@client/core/loop/events";
import { editedScript } from "@client/core/records/script-records";
import { isScheduleMode } from "@client/core/state/accessors";
import { printedPages } from "@client/core/state/printed-pages";
import { setKeysAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { setOf } from "@model/data";
import { lastPageNumber } from "@model/document/analysis/page-label";
import type { ExportForm, ExportFormat, OutlineExportForm } from "@model/files/export-form";
import { outlinePresets } from "@model/files/outline-data";
import {
  exportFormOf,
  FORM,
  formatsOf,
  isDialogOpen,
  isExportTopic,
  OUTLINE_FORM,
  outlineFormOf,
  savedExportOptions,
} from "../export-state";

declare module "@client/core/loop/events" {
  interface Events {
    ":export-dialog/toggle": { readonly "close?"?: boolean; readonly format?: ExportFormat };
    /** Lays the options over the form. */
    ":export-dialog/set": ExportForm;
    ":doc-menu.export/set-format": { readonly format: ExportFormat };
    /** Exports at once with the remembered options. */
    ":scripts/quick-export": { readonly format?: ExportFormat };
    ":export-dialog/contact-support": null;
    ":export-dialog/add-collaborator": null;
    ":doc-export/set-treatment-preset": {
      readonly preset: keyof typeof outlinePresets;
      readonly hidden?: OutlineExportForm["hidden"];
    };
    ":doc-export/change-treatment-export-format": { readonly format: ":pdf" | ":fountain" };
  }
}

const setForm = (value: ExportForm | null): AppEvent => event(":ui/set-value", { setting: FORM, value });
export const setOutlineForm = (value: OutlineExportForm): AppEvent =>
  event(":ui/set-value", { setting: OUTLINE_FORM, value });

const close = event(":export-dialog/toggle", { "close?": true });

function openingForm(state: State): ExportForm {
  const saved = savedExportOptions(state);
  const analysis = printedPages(state);
  if (analysis?.pages === undefined) return saved;
  const last = lastPageNumber(analysis, editedScript(state)?.info?.page);
  const [from, to] = [saved["pages-from"] ?? 1, saved["pages-to"] ?? last].map((page) =>
    Math.min(page, last),
  );
  return { ...saved, "pages-from": from, "pages-to": to, "max-pages": last };
}

handle(":export-dialog/toggle", ({ state }, payload) => {
  const { "close?": closes, format } = payload ?? {};
  if (isScheduleMode(state))
    return {
      dispatch: [closes ? event(":schedule/close-export-modal") : event(":schedule/open-export-modal")],
    };
  const opens = !closes && !isDialogOpen(state);
  if (opens ? !isExportTopic(state.topic) : !isDialogOpen(state)) return undefined;
  const hasOutlineForm = outlineFormOf(state)["section-toggles"];
  return {
    "dispatch-first": [
      setForm(opens ? { ...openingForm(state), ...(format && { format }) } : null),
      ...(opens ? [event(":focus/blur")] : []),
      ...(hasOutlineForm ? [] : [event(":doc-export/set-treatment-preset", { preset: ":treatment" })]),
    ],
    "apply-ops": setKeysAt([":edit", ":doc-menu"], { "export-open?": opens, "export-begun?": false }),
    ...(!opens && { "focus-field": true }),
    "dispatch-after": opens ? [] : [event(":focus/restore")],
  };
});

handle(":export-dialog/set", ({ state }, options) => ({
  "dispatch-after": [setForm({ ...exportFormOf(state), ...options })],
}));

handle(":doc-menu.export/set-format", ({ state }, { format }) => ({
  "dispatch-after": formatsOf(state).includes(format) ? [event(":export-dialog/set", { format })] : [],
}));

handle(":scripts/quick-export", ({ state, text }, options) => {
  if (!isExportTopic(state.topic)) return undefined;
  const message = `${text("exporting-document", "Exporting document")}...`;
  return {
    dispatch: [
      event(":notifications/flash", { message, "disappear-after": 3000 }),
      event(":scripts/export", { ...savedExportOptions(state), ...options }),
    ],
  };
});

handle(":export-dialog/contact-support", () => ({ dispatch: [close, event(":sidebar/toggle-support")] }));

handle(":export-dialog/add-collaborator", () => ({
  dispatch: [close, event(":share-modal/toggle", { "open?": true })],
}));

handle(":doc-export/set-treatment-preset", (_, { preset, hidden }) => ({
  "dispatch-after": [setOutlineForm({ hidden, "section-toggles": outlinePresets[preset] })],
}));

// A text without titles and descriptions would be empty.
handle(":doc-export/change-treatment-export-format", ({ state }, { format }) => {
  const form = outlineFormOf(state);
  const beats = setOf([
    ...(form["section-toggles"]?.beats ?? []),
    ":show-title",
    ":show-description",
  ] as const);
  return {
    "dispatch-after": [
      event(":export-dialog/set", { "treatment-export-format": format }),
      ...(format === ":fountain"
        ? [setOutlineForm({ ...form, "section-toggles": { ...form["section-toggles"], beats } })]
        : []),
    ],
  };
});
