import { editedScriptId } from "@client/core/records/script-records";
import type { Topic } from "@client/core/routes/topics";
import { isDocumentFlavour, uiSetting } from "@client/core/state/accessors";
import { accountSetting } from "@client/core/state/account-settings";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { query } from "@client/core/views/queries";
import { isRecord, type Path } from "@model/data";
import type { DraftId } from "@model/document/paragraph";
import {
  type ExportForm,
  type ExportFormat,
  type ExportRequest,
  exportDefaults,
  type OutlineExportForm,
} from "@model/files/export-form";
import type { PathOperation } from "@model/operations/types";

declare module "@client/core/state/state" {
  interface EditState {
    readonly "exporting?"?: boolean;
    readonly "export-state"?: { readonly "export-params"?: ExportRequest | null };
  }
}

declare module "@client/editing/doc-menu-toggle" {
  interface DocMenu {
    readonly "export-open?"?: boolean;
    /** An export was begun in the open dialog, which closes with it. */
    readonly "export-begun?"?: boolean;
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":exporting?": () => boolean | undefined;
    /** The export that runs. */
    ":revision-hub/export-params": () => ExportRequest | null | undefined;
    ":doc-menu/export-open?": () => boolean | undefined;
    ":scripts/export-form": () => ExportForm;
    ":export/temp-numbers?": () => boolean | undefined;
    ":scripts/outline-export-form": () => OutlineExportForm;
  }
}

export const FORM = ":scripts/export";
export const OUTLINE_FORM = ":outline-export";

// Safe: only this feature writes the two forms, and the remembered ones.
const asForm = (value: unknown): ExportForm => (isRecord(value) ? value : {});
const asOutlineForm = (value: unknown): OutlineExportForm => (isRecord(value) ? value : {});

query(":exporting?", () => [":edit", ":exporting?"]);
query(":revision-hub/export-params", () => [":edit", ":export-state", ":export-params"]);
query(":doc-menu/export-open?", () => [":edit", ":doc-menu", ":export-open?"]);
query(":scripts/export-form", () => ({
  inputs: [[":ui/setting-value", FORM]],
  derive: (form: unknown) => ({ ...exportDefaults, ...asForm(form) }),
}));
query(":scripts/outline-export-form", () => ({
  inputs: [[":ui/setting-value", OUTLINE_FORM]],
  derive: asOutlineForm,
}));

export const exportFormOf = (state: State): ExportForm => ({
  ...exportDefaults,
  ...asForm(uiSetting(state, FORM)),
});
export const outlineFormOf = (state: State): OutlineExportForm =>
  asOutlineForm(uiSetting(state, OUTLINE_FORM));

export const isDialogOpen = (state: State): boolean => Boolean(state.edit?.["doc-menu"]?.["export-open?"]);

/** Without a request nothing runs any more. */
export const runningOps = (request?: ExportRequest): readonly PathOperation[] => [
  setAt([":edit", ":exporting?"], request !== undefined),
  setAt([":edit", ":export-state", ":export-params"], request ?? null),
];

const exportKinds = [
  ":drafts",
  ":revisions",
  ":snapshots",
  ":snapshots/compare",
  ":snapshots/compare-current",
] as const;
export type ExportTopic = Extract<Topic, readonly [(typeof exportKinds)[number], ...unknown[]]>;

export const isExportTopic = (topic: Topic | undefined): topic is ExportTopic =>
  exportKinds.some((kind) => kind === topic?.[0]);

export const exportedDraftId = (topic: ExportTopic): DraftId =>
  topic[0] === ":drafts" ? topic[1] : topic[2];

/** The tabs of the dialog. */
export const offeredFormats = (isDocument: boolean, isDraft: boolean): readonly ExportFormat[] =>
  isDocument
    ? [":fountain", ":docx", ":epub"]
    : [":pdf", ":fountain", ":fdx", ...(isDraft ? ([":treatment", ":comments"] as const) : [])];

export const formatsOf = (state: State) =>
  offeredFormats(isDocumentFlavour(state), state.topic?.[0] === ":drafts");

export const rememberedPath = (state: State, kind: string = state.topic?.[0] ?? ":drafts"): Path => [
  ":scripts",
  editedScriptId(state) ?? "",
  ":export",
  kind,
];

/** What the writer chose last for this script in such a view, else in its draft. */
export function savedExportOptions(state: State): ExportForm {
  const saved = asForm(
    accountSetting(state, rememberedPath(state)) ?? accountSetting(state, rememberedPath(state, ":drafts")),
  );
  const offered = formatsOf(state);
  return {
    ...exportDefaults,
    ...saved,
    format: offered.find((format) => format === saved.format) ?? offered[0],
  };
}

/** A snapshot is one draft's, and the options are the whole script's. */
export function toRemember(form: ExportForm): ExportForm {
  const {
    "export-area": _area,
    character: _character,
    "tracking-base-id": _base,
    "max-pages": last,
    ...kept
  } = form;
  // A range up to the last page still ends there when the script has grown.
  return kept["pages-to"] === last ? { ...kept, "pages-to": null } : kept;
}

query(":export/temp-numbers?", () => [":edit", ":analysis", ":temp-numbers?"]);
