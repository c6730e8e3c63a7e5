import type { HttpFailure } from "@client/core/channels/backend-request";
import type { Effects } from "@client/core/loop/effects";
import { type Events, event, type HandlerContext, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { isSaving } from "@client/core/records/mutate";
import type { ScriptId } from "@client/core/records/script-records";
import { draftToOpen, editedScript, fileNameOf, findScript } from "@client/core/records/script-records";
import type { Topic } from "@client/core/routes/topics";
import { isOutboxEmpty } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { shownTranslationId } from "@client/core/state/translation-mode";
import type { EditedDraft } from "@features/drafts/queries";
import { snapshotDocument } from "@features/snapshots/records";
import { type Dict, equal, lookup, type Path } from "@model/data";
import type { Document, DraftId } from "@model/document/paragraph";
import { deskExportText, outlineMarkdownSections } from "@model/files/draft-text";
import { type ExportForm, type ExportRequest, hasFaultyRange } from "@model/files/export-form";
import { outlineData } from "@model/files/outline-data";
import { hidesOutline, shownOutlineForm, shownPart } from "@model/merge/shown-part";
import { plainDocument } from "@model/operations/text/strip-change-marks";
import { withEpisodes, withSeasonCards } from "@model/outline/with-series";
import type { LocalPdfRequest } from "@model/print/local-request";
import { outlineSource } from "@model/print/print-outline";
import { flavourId } from "@model/product/build";
import {
  exportedDraftId,
  exportFormOf,
  isDialogOpen,
  isExportTopic,
  outlineFormOf,
  runningOps,
} from "./export-state";
import { exportedDocument, fdxFile, imageFolder, printFacts, textExtension, textFile } from "./local-files";
import { exportAddress, exportRequest, shownSnapshotId, wordsOfFile, writersClock } from "./request";
import type { BuiltFile } from "./save-file";

/** Of an export that waits until the service has the last edits. */
type Waiting = { readonly "sync-deadline"?: number; readonly "sync-topic"?: Topic };

declare module "@client/core/loop/events" {
  interface Events {
    /** Exports as the form says, with these options laid over it. */
    ":scripts/export": ExportForm & Waiting & { readonly topic?: Topic; readonly "server-fdx?"?: boolean };
    ":scripts/export-cards": { readonly format?: ExportForm["treatment-export-format"] };
    ":scripts/export-comments": null;
    ":scripts/desk-export-loaded": {
      readonly "script-id": ScriptId;
      readonly "draft-id": DraftId;
      readonly reply?: Dict<Path, EditedDraft & { readonly document?: Document }>;
    };
    ":export/failed": {
      readonly "local?"?: boolean;
      /** The request, when the desktop host could build it instead. */
      readonly params?: ExportRequest;
      readonly error?: unknown;
      readonly reply?: HttpFailure;
    };
    ":export/local-pdf": { readonly params: ExportRequest };
    ":export/send-local-pdf": { readonly params: ExportRequest };
  }
}

const DEADLINE_MS = 10_000;
const RETRY_MS = 200;

const save = (file: BuiltFile): Effects => ({ dispatch: [event(":scripts/save-body", file)] });

/** The dialog closes when the file is there: what is typed meanwhile goes on in the text. */
const running = (state: State, request: ExportRequest): Effects => ({
  "apply-ops": runningOps(request),
  ...(isDialogOpen(state) && { "hold-keys": true }),
});

const isAllSent = (state: State): boolean =>
  isOutboxEmpty(state) && !state.edit?.wip?.["pending-opss"]?.length && !isSaving(state);

function serviceExport(state: State, uri: string, request: ExportRequest, settings?: ExportForm): Effects {
  const isScriptPdf =
    request.format === ":pdf" && !request["outline?"] && request["export-area"] !== "comments";
  return {
    ...running(state, request),
    http: {
      method: ":post",
      uri,
      "gives-up?": true,
      params: { ...request, "service-request?": true },
      then: event(":scripts/save-export", { settings, "unsynced-at-start?": !isAllSent(state) }),
      "on-error": event(":export/failed", isScriptPdf ? { params: request } : {}),
    },
  };
}

/** With what the board shows of the series. An earlier season outline still holds what has become episodes since. */
function inSeries({ edit }: State, document: Document, isEarlier: boolean): Document {
  if (hidesOutline(edit?.draft?.info?.["excerpt-config"])) return document;
  const season = edit?.bible?.document;
  if (!edit?.["bible?"]) return season ? withSeasonCards(document, season) : document;
  const { episodes = [], "hidden-episodes": hidden = [] } = edit.outline ?? {};
  return isEarlier ? document : withEpisodes(document, [...episodes, ...hidden]);
}

function outlineAsText({ state, text }: HandlerContext, document: Document, form: ExportForm): Effects {
  const source = outlineSource(document, flavourId, editedScript(state)?.info);
  const shown = shownOutlineForm(outlineFormOf(state), state.edit?.draft?.info?.["excerpt-config"]);
  const data = outlineData(source, shown, Boolean(form["export-inbox-beats?"]));
  const body = outlineMarkdownSections(data);
  if (body) return save({ title: "outline", ext: "txt", format: ":txt", body });
  const message = text(
    "export/empty-outline",
    "There is nothing to export: the chosen parts of the outline are empty.",
  );
  return { dispatch: [event(":notifications/show", { kind: ":warn", message, "disappear-after": 6000 })] };
}

/** The outline and the comments are PDFs too. */
function tabRequest(state: State, form: ExportForm, now: number): ExportRequest | undefined {
  const pdf = { format: ":pdf", ext: "pdf", ...writersClock(now) } as const;
  if (form.format === ":comments")
    return { ...pdf, title: "Comments", "export-area": "comments", "tag-filter": form["tag-filter"] ?? null };
  if (form.format !== ":treatment") return undefined;
  const inbox = Boolean(form["export-inbox-beats?"]);
  return {
    ...pdf,
    title: "outline",
    "outline?": true,
    "export-settings": outlineFormOf(state),
    "export-inbox-beats?": inbox,
  };
}

function startExport(context: HandlerContext, payload: Events[":scripts/export"] = {}): Effects | undefined {
  const { state, now } = context;
  const {
    "sync-deadline": deadline,
    "sync-topic": waitedIn,
    topic = state.topic,
    "server-fdx?": isAsked,
    ...options
  } = payload;
  if (waitedIn && !equal(waitedIn, state.topic)) return { "apply-ops": runningOps() };
  const form = { ...exportFormOf(state), ...options };
  if (!isExportTopic(topic) || hasFaultyRange(form) || (state.edit?.["exporting?"] && !waitedIn))
    return undefined;
  const document = exportedDocument(state, topic, form.format === ":treatment");
  if (!document) return { dispatch: [event(":export/failed")] };
  if (form.format === ":treatment" && form["treatment-export-format"] === ":fountain")
    return outlineAsText(context, inSeries(state, document, topic[0] !== ":drafts"), form);

  const request = {
    ...(tabRequest(state, form, now) ?? exportRequest(state, topic, form, now)),
    words: wordsOfFile(context.text, document, shownTranslationId(state)),
  };
  if (form.format === ":fountain" || form.format === ":plain-text")
    return save(textFile(state, document, printFacts(state, topic, request, now)));
  if (form.format === ":fdx" && !isAsked) {
    try {
      return save(fdxFile(document, printFacts(state, topic, request, now)));
    } catch (error) {
      return {
        "error-tracker": { "error-msg": "export--fd-local", "error-obj": error, severity: "warning" },
        "dispatch-after": [event(":scripts/export", { ...payload, "server-fdx?": true })],
      };
    }
  }
  if (form["local?"] && form.format === ":pdf")
    return { dispatch: [event(":export/local-pdf", { params: request })] };
  if (!isAllSent(state) && now < (deadline ?? Number.POSITIVE_INFINITY)) {
    // With the whole form, since the dialog may be closed meanwhile.
    const again = {
      ...payload,
      ...form,
      "sync-deadline": deadline ?? now + DEADLINE_MS,
      "sync-topic": state.topic,
    };
    return {
      ...running(state, request),
      dispatch: [{ event: event(":scripts/export", again), "delay-ms": RETRY_MS }],
    };
  }
  // Only the PDF of the script is what a quick export makes again.
  const isBeside = request["outline?"] || request["export-area"] === "comments";
  return serviceExport(state, exportAddress(state, topic), request, isBeside ? undefined : form);
}

/** The dialog in which it was begun closes with it. */
function beginExport(context: HandlerContext, payload?: Events[":scripts/export"]): Effects | undefined {
  const effects = startExport(context, payload ?? {});
  if (!effects || payload?.["sync-topic"]) return effects;
  const isBegunThere = setAt([":edit", ":doc-menu", ":export-begun?"], isDialogOpen(context.state));
  return mergeEffects(effects, { "apply-ops": [isBegunThere] });
}

handle(":scripts/export", beginExport);

handle(":scripts/export-cards", (context, payload) =>
  beginExport(context, { format: ":treatment", "treatment-export-format": payload?.format ?? ":pdf" }),
);

handle(":scripts/export-comments", (context) => beginExport(context, { format: ":comments" }));

// The desk knows a script by its record only.
handle(":scripts/desk-export", ({ state }, { "script-id": scriptId }) => {
  const script = findScript(state, scriptId);
  const draftId = script && draftToOpen(script, undefined);
  if (!draftId) return { dispatch: [event(":export/failed")] };
  return {
    http: {
      method: ":post",
      uri: "/data",
      params: { query: [":drafts", draftId], topic: state.topic ?? null },
      then: event(":scripts/desk-export-loaded", { "script-id": scriptId, "draft-id": draftId }),
      "on-error": event(":export/failed"),
    },
  };
});

handle(
  ":scripts/desk-export-loaded",
  ({ state, text }, { "script-id": scriptId, "draft-id": draftId, reply }) => {
    const draft = lookup(reply, [":drafts", draftId]);
    if (!draft?.document) return { dispatch: [event(":export/failed")] };
    const document = shownPart(draft.document, draft.info?.["excerpt-config"]);
    return save({
      title: fileNameOf(findScript(state, scriptId)),
      ext: textExtension(state),
      format: ":fountain",
      body: deskExportText({ document, "image-folder": imageFolder(scriptId) }, wordsOfFile(text, document)),
    });
  },
);

handle(":export/local-pdf", (_, { params }) => ({
  "apply-ops": runningOps(params),
  dispatch: [event(":export/send-local-pdf", { params })],
}));

/** The service builds from its own copy, which knows no change marks. */
function localPdfRequest({ state, now }: HandlerContext, params: ExportRequest): LocalPdfRequest | undefined {
  const { topic, edit } = state;
  const document = isExportTopic(topic) ? exportedDocument(state, topic) : undefined;
  if (!isExportTopic(topic) || !document) return undefined;
  const snapshotId = shownSnapshotId(state, topic);
  const baseId = params["tracking-base-id"] ?? (snapshotId ? undefined : edit?.draft?.["tracking-base-id"]);
  const facts = printFacts(state, topic, params, now);
  // White pages are the text that revisions begin from, and so have no changes.
  const isWhite = topic[0] === ":revisions" && facts["revision-name"].color === "white";
  return {
    "export-params": params,
    draft: facts.draft,
    "export-context": {
      "doc-info": { document: snapshotId ? document : plainDocument(document) },
      base: (!isWhite && snapshotDocument(state, baseId)) || null,
      "diff-info": snapshotId ? null : (lookup(state["diff-infos"], exportedDraftId(topic))?.info ?? null),
      script: facts.script,
      "revision-name": facts["revision-name"],
      revision: facts.revision ?? null,
    },
  };
}

handle(":export/send-local-pdf", (context, { params }) => {
  const request = localPdfRequest(context, params);
  return request
    ? { "host/events": [[":export/pdf", request]] }
    : { dispatch: [event(":export/failed", { "local?": true })] };
});
