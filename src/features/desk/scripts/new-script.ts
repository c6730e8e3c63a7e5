import type { HttpFailure } from "@client/core/channels/backend-request";
import { errorNotice } from "@client/core/errors/error-notice";
import { offlineRefusal } from "@client/core/errors/offline-refusal";
import { refusalText } from "@client/core/errors/refusal-text";
import type { Effects } from "@client/core/loop/effects";
import { eventList } from "@client/core/loop/event-list";
import { type Events, event, handle } from "@client/core/loop/events";
import { isDeskTopic, refetchDesk, topicFolderId } from "@client/core/records/desk-records";
import type { ProjectId, ScriptId } from "@client/core/records/script-records";
import { topic } from "@client/core/routes/topics";
import { isLineLost } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import { pathQueries } from "@client/core/views/query-table/path-queries";
import { type Dict, getIn, lookup, type Path } from "@model/data";
import type { DraftId } from "@model/document/paragraph";
import { DEFAULT_PAGE_TARGET } from "@model/formats/format-values";
import { hasPlaceholders, type Template, type TemplateLists } from "@model/templates/template";
import { currentProjectId, projectForNewScripts, setDeskState } from "../desk-state";

export type NewScriptDialog = {
  readonly "open?"?: boolean;
  /** Of the file to import. */
  readonly filename?: string | null;
  readonly "written-by"?: string;
  readonly "project-id"?: ProjectId | null;
  readonly "creating?"?: boolean;
  readonly error?: string | null;
};

export type NewScriptMetaData = {
  readonly title?: string;
  readonly subtitle?: string;
  readonly "written-by"?: string;
  readonly "page-target"?: number | null;
  readonly "project-id"?: ProjectId | null;
  readonly "template-id"?: string | null;
  /** The one whose data is being asked for. */
  readonly template?: Template;
};

type Sent = {
  readonly "project-id"?: ProjectId | null;
  /** Of the file that was sent, if any. */
  readonly filename?: string | undefined;
  /** Of files that were dropped: no dialog waits for them. */
  readonly "remaining-files"?: readonly File[] | undefined;
  /** Nothing is to be read in it first: what the writer types from now on is its beginning. */
  readonly "blank?"?: boolean;
};

type Created = {
  readonly "hash-id"?: DraftId;
  readonly "script-id"?: ScriptId;
  readonly error?: string;
  readonly "has-cuts?"?: boolean;
  readonly "words-only?"?: boolean;
  readonly "has-tables?"?: boolean;
};

declare module "../desk-state" {
  interface DeskState {
    readonly "scripts/new"?: NewScriptDialog | null;
    /** Of an import that still runs. Whatever it opens clears all notices, so they are shown again at its end. */
    readonly "import-failures"?: readonly string[];
    readonly "scripts.new/meta-data"?: NewScriptMetaData | null;
    readonly templates?: TemplateLists;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    /** Asks for what a screenplay needs; a document is made at once. */
    ":scripts/new": { readonly "project-id"?: ProjectId | null | undefined; readonly "import?"?: boolean };
    ":scripts.new/open": null;
    ":scripts.new/set-meta-data": NewScriptMetaData;
    /** Makes a script and opens it. */
    ":scripts.new/create": {
      readonly "project-id"?: ProjectId | null | undefined;
      readonly file?: File | null;
      readonly "import-url"?: string;
      /** The script to copy under `title`. */
      readonly "script-id"?: ScriptId;
      readonly title?: string;
      /** It starts with a text for a beginner. */
      readonly level?: ":first-script" | ":dabbled";
      readonly template?: Template;
      readonly "template-data"?: Dict<string, string>;
      readonly "no-template?"?: boolean;
      readonly info?: { readonly title?: string; readonly filename?: string };
      readonly "remaining-files"?: readonly File[];
    };
    ":scripts.new/created": Sent & { readonly reply?: Created };
    ":scripts.new/failed": Sent & { readonly reply?: Created | HttpFailure };
    ":scripts.new/cancel": null;
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":scripts/new": () => NewScriptDialog | null | undefined;
    ":scripts.new/meta-data": () => NewScriptMetaData | null | undefined;
    ":desk/templates": () => NonNullable<State["desk/state"]>["templates"];
  }
}

pathQueries({
  ":scripts/new": [":desk/state", ":scripts/new"],
  ":scripts.new/meta-data": [":desk/state", ":scripts.new/meta-data"],
  ":desk/templates": [":desk/state", ":templates"],
});

const creatingPath: Path = [":desk/state", ":scripts/new", ":creating?"];

const dialogOf = (state: State): NewScriptDialog => state["desk/state"]?.["scripts/new"] ?? {};
const metaDataOf = (state: State): NewScriptMetaData => state["desk/state"]?.["scripts.new/meta-data"] ?? {};

export const changeNewScript = (state: State, dialog: NewScriptDialog, metaData: NewScriptMetaData = {}) =>
  setDeskState({
    "scripts/new": { ...dialogOf(state), ...dialog },
    "scripts.new/meta-data": { ...metaDataOf(state), ...metaData },
  });

handle(":scripts/new", ({ state, text }, options): Effects => {
  const projectId = projectForNewScripts(state, options?.["project-id"] ?? undefined);
  if (state.app !== "plumetta") {
    const start = { "written-by": state["current-account"]?.name ?? "", "project-id": projectId };
    return {
      "apply-ops": setDeskState({
        "scripts/new": { ...start, "open?": true, filename: null },
        "scripts.new/meta-data": { ...start, "page-target": DEFAULT_PAGE_TARGET },
      }),
    };
  }
  if (!options?.["import?"]) return { dispatch: [event(":scripts.new/create", { "project-id": projectId })] };
  const message = text("desk/drop-to-import", "You can drop any files on the app to start importing");
  return { dispatch: [event(":notifications/flash", { emoji: "⬇️", message, "disappear-after": 5000 })] };
});

handle(":scripts.new/open", () => ({ dispatch: [event(":scripts/new")] }));

handle(":scripts.new/set-meta-data", ({ state }, fields) => ({
  "apply-ops": changeNewScript(state, {}, fields),
}));

handle(":scripts.new/cancel", () => ({
  "apply-ops": setDeskState({
    "scripts/new": null,
    "scripts.new/meta-data": null,
    "nanowrimo/new-script": null,
  }),
}));

type Request = Events[":scripts.new/create"];

/** The writer's choice comes before the project's default. A script that has a text already takes none. */
function templateFor(state: State, request: Request, projectId: ProjectId | null): Template | undefined {
  if (request.file || request["import-url"] || request["script-id"] || request.level) return undefined;
  if (request.template) return request.template;
  const project = projectId && !request["no-template?"] ? lookup(state.projects, projectId) : undefined;
  const id = metaDataOf(state)["template-id"] ?? project?.info?.["default-template-id"];
  const { outline = [], format = [] } = state["desk/state"]?.templates ?? {};
  return [...outline, ...format].find((template) => template.id === id);
}

function contentOf(
  state: State,
  request: Request,
  metaData: NewScriptMetaData,
  template: Template | undefined,
): object {
  if (request["import-url"]) return { "import-url": request["import-url"] };
  if (request["script-id"]) return { "script-id": request["script-id"], title: request.title ?? "" };
  if (request.level) return { level: request.level };
  const { "project-id": _place, "template-id": _chosen, template: _asked, ...typed } = metaData;
  return {
    // A file may be anybody's work.
    ...(!request.file && { "written-by": state["current-account"]?.name ?? "" }),
    ...typed,
    ...request.info,
    ...(template && { template: { id: template.id }, "template-data": request["template-data"] ?? {} }),
  };
}

handle(":scripts.new/create", (context, payload): Effects | undefined => {
  const { state, asked, text } = context;
  const request = payload ?? {};
  // The dialog may be open for another script. Without one, a template's question may have left its project here, since
  // the browser's Back closes it unanswered.
  const isFromDialog = dialogOf(state)["open?"] && !request["remaining-files"];
  const metaData = isFromDialog ? metaDataOf(state) : {};
  const wanted = request["project-id"] ?? metaData["project-id"] ?? null;
  const projectId = projectForNewScripts(state, wanted);
  const template = templateFor(state, request, projectId);
  const isImport = Boolean(request.file || request["import-url"]);
  const isBlank = !(template || request.level || isImport || request["script-id"]);
  // A key that is held down or a double click makes one script, whose words wait again after the second press. Dropped
  // files are never left out.
  if (dialogOf(state)["creating?"] && !request.file)
    return isBlank ? { "hold-keys": creatingPath } : undefined;
  if (template && hasPlaceholders(template) && !request["template-data"]) {
    return {
      "apply-ops": changeNewScript(state, {}, { template, "project-id": projectId }),
      dispatch: [event(":ui/toggle-on", { flag: ":script/template-data-prompt?" })],
    };
  }
  // Whoever writes on meanwhile would be taken from their text once the line is back.
  if (isBlank && !isDeskTopic(state.topic) && isLineLost(state)) return offlineRefusal(context);
  const folderId = projectId === currentProjectId(asked) ? topicFolderId(asked.topic) : undefined;
  const sent: Sent = {
    "blank?": isBlank,
    "project-id": projectId,
    filename: request.file?.name,
    "remaining-files": request["remaining-files"],
  };
  return {
    "apply-ops": request["remaining-files"] ? [] : changeNewScript(state, { "creating?": true, error: null }),
    ...(isBlank && { "hold-keys": creatingPath }),
    http: {
      method: ":post",
      uri: isImport ? "/import_scripts" : "/scripts",
      params: {
        ...(isImport && {
          "notes-title": text("desk/notes-from-import", "Notes from the import"),
          "cuts-title": text("desk/suggested-cuts", "Suggested changes: [deleted], {added}"),
        }),
        ...contentOf(state, request, metaData, template),
        ...(projectId && { "project-id": projectId }),
        ...(folderId && { "folder-id": folderId }),
      },
      ...(request.file && { file: request.file }),
      then: event(":scripts.new/created", sent),
      "on-error": event(":scripts.new/failed", sent),
    },
  };
});

/** While dropped files are being imported, of which this is the last: others may be dropped meanwhile. */
export const importNotice = (last: string | undefined) => ({ "notification-id": `import ${last}` });
const importEnd = (last: string | undefined) =>
  event(":notifications/dismiss", { ...importNotice(last), "force?": true });

const nextFiles = ({ "remaining-files": items = [], "project-id": projectId }: Sent) =>
  items.length > 0 ? [event(":scripts.new/run-bulk-import", { items, "project-id": projectId })] : [];

const failuresOf = (state: State) => state["desk/state"]?.["import-failures"] ?? [];

/** The writer is on the desk, and has nothing open there that they may be filling in. */
function isDeskFree(state: State): boolean {
  const { "main-modal": modal, "projects/new": newProject } = state["desk/state"] ?? {};
  return isDeskTopic(state.topic) && !dialogOf(state)["open?"] && !modal?.["open?"] && !newProject;
}

handle(":scripts.new/created", ({ state, text }, answer) => {
  const draftId = answer.reply?.["hash-id"];
  if (!draftId || answer.reply?.error) return { dispatch: [event(":scripts.new/failed", answer)] };
  const rest = nextFiles(answer);
  const name = answer.filename ?? text("desk/imported-file", "Imported file");
  const cuts = text(
    "desk/cuts-carried-out",
    '%1: what somebody suggested to delete was left out, and what they added is in the text. The stash lists both, in "Notes from the import".',
    [name],
  );
  const wordsOnly = text(
    "desk/words-only",
    "%1: only the words could be read, not their italics, nor pictures. A .docx file brings them along.",
    [name],
  );
  const tables = text(
    "desk/tables-as-lines",
    "%1: each row of a table is a line, with “|” between its cells.",
    [name],
  );
  const messages = [
    ...failuresOf(state),
    ...(answer.reply?.["has-cuts?"] ? [cuts] : []),
    ...(answer.reply?.["words-only?"] ? [wordsOnly] : []),
    ...(answer.reply?.["has-tables?"] ? [tables] : []),
  ];
  const isDropped = answer["remaining-files"] !== undefined;
  const dialog = dialogOf(state);
  const waits = isDropped ? isDeskFree(state) : dialog["creating?"];
  // Whoever has cancelled an import may fill the dialog in again before its answer comes.
  const isForAnother = dialog["open?"] && !waits;
  const scriptId = answer.reply?.["script-id"];
  const isForChallenge = state["desk/state"]?.["nanowrimo/new-script"]?.["creating?"];
  const opening = [
    ...(isForChallenge && scriptId ? [event(":nanowrimo/mark-script", { "script-id": scriptId })] : []),
    ...eventList(Boolean(answer.filename) && event(":import/ask-rating", { "draft-id": draftId })),
    // Who has cancelled the dialog no longer waits for it, nor does who fills it in for another script.
    event(waits ? ":transition" : ":transition/offer", {
      topic: topic(":drafts", draftId),
      dispatch: messages.map((message) => errorNotice(message)),
    }),
  ];
  return {
    ...(answer["blank?"] && waits && { "hold-words": true }),
    "apply-ops": setDeskState({ "import-failures": rest.length > 0 ? messages : [] }),
    dispatch: [
      ...(isDropped || isForAnother ? [] : [event(":scripts.new/cancel")]),
      refetchDesk,
      ...eventList(isDropped && rest.length === 0 && importEnd(answer.filename)),
      ...(rest.length > 0 ? rest : opening),
    ],
  };
});

// One bad file doesn't keep the others from being imported.
handle(":scripts.new/failed", ({ state, text }, payload) => {
  const { reply, filename } = payload ?? {};
  const said = [[":error"], [":response", ":error"], [":response", ":backend.mutations/error"]]
    .map((path) => getIn(reply, path))
    .find((value) => typeof value === "string");
  const notRead = getIn(reply, [":response", ":not-read"]);
  const reason =
    (Array.isArray(notRead) &&
      text("desk/not-imported", '"%1" could not be imported: %2.', [
        notRead[0],
        refusalText(text, String(notRead[1])),
      ])) ||
    (said && refusalText(text, said)) ||
    text("desk/create-failed", "The script could not be created. Please try again.");
  const error =
    filename && !reason.includes(filename) ? text("labelled", "%1: %2", [filename, reason]) : reason;
  const rest = nextFiles(payload ?? {});
  const failures = [...failuresOf(state), error];
  const isDropped = payload?.["remaining-files"] !== undefined;
  const dialog = dialogOf(state);
  const shown = dialog["open?"] && !isDropped ? [] : rest.length > 0 ? [error] : failures;
  // The keys no longer wait for a text. Where no dialog has a field for them, they would be shortcuts of the desk.
  const isNowhere = dialog["creating?"] && !dialog["open?"] && isDeskTopic(state.topic);
  return {
    ...(payload?.["blank?"] && (isNowhere ? { "drop-typing": true } : { "focus-field": true })),
    "apply-ops": [
      ...(isDropped ? [] : changeNewScript(state, { "creating?": false, error })),
      ...setDeskState({
        "import-failures": rest.length > 0 ? failures : [],
        "nanowrimo/new-script": null,
      }),
    ],
    dispatch: [
      ...eventList(isDropped && rest.length === 0 && importEnd(filename)),
      ...shown.map((message) => errorNotice(message)),
      ...rest,
    ],
  };
});
