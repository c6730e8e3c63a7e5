// A day's script pages, and handing the schedule's papers to the distribution.
import type { HttpFailure } from "@client/core/channels/backend-request";
import { refusalText } from "@client/core/errors/refusal-text";
import type { Effects } from "@client/core/loop/effects";
import { event, type HandlerContext, handle } from "@client/core/loop/events";
import type { MutationRequest } from "@client/core/records/mutate";
import { action } from "@client/core/records/mutations";
import { editedScriptId } from "@client/core/records/script-records";
import { outboxBaseId } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import { runningOps } from "@features/export/export-state";
import { type WritersClock, writersClock } from "@features/export/request";
import type { ExportAnswer } from "@features/export/result-events";
import { productionExportTitle } from "@features/production/export-title";
import { getIn, type Keyword } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import { scheduleAnalysis } from "@model/schedule/derivation/derive";
import { derivedOf } from "@model/schedule/derivation/result";
import { daySceneRefs, type SceneRef } from "@model/schedule/lookups";
import { reportKindLabel } from "@model/schedule/reports";
import type { IsoDate } from "@model/schedule/types";
import { failure } from "../state";

type OfDay = { readonly "day-id": ParagraphId };
type Report = { readonly filename: string; readonly kind: Keyword; readonly date?: IsoDate | null };
type Origin = ReturnType<typeof originOf>;

declare module "@client/core/loop/events" {
  interface Events {
    ":schedule.sides/export": OfDay;
    ":schedule.sides/exported": { readonly reply?: ExportAnswer };
    ":schedule.sides/export-failed": { readonly reply?: HttpFailure };
    ":schedule.sides/distribute": OfDay;
    /** From the app around the page, which adds the PDF in Base64 under one of two names. */
    ":schedule.distro/pdf-ready": Report & { readonly "pdf-data"?: string; readonly base64?: string };
    ":schedule.distro/upload-pdf": Report & { readonly file: Blob };
  }
}

declare module "@client/core/records/mutations" {
  interface Mutations {
    ":production.distro/prepare-sides": (
      sides: Origin & Report & WritersClock & { readonly scenes: readonly SceneRef[] },
    ) => object;
    ":production.distro/prepare-call-sheet": (report: Origin & Report) => object;
  }
}

const closeExportModal = event(":schedule/close-export-modal");

function sidesOf({ state, now }: HandlerContext, dayId: ParagraphId) {
  const { date, "day-label": label = "Day" } = derivedOf(scheduleAnalysis(state), dayId);
  const title = productionExportTitle(state, now, reportKindLabel(":sides"), label, date);
  return { title, date, scenes: daySceneRefs(state, dayId) };
}

handle(":schedule.sides/export", (context, { "day-id": dayId }) => {
  const { state, text, now } = context;
  const { title, scenes } = sidesOf(context, dayId);
  if (scenes.length === 0)
    return { dispatch: [failure(text("sides/nothing-to-export", "No scenes to export for this day."))] };
  const request = {
    format: ":pdf",
    "export-area": "schedule-scenes-sides",
    title,
    ...writersClock(now),
  } as const;
  const working = event(":notifications/flash", {
    message: text("sides/exporting", "Exporting sides..."),
    "disappear-after": 3000,
  });
  return {
    "apply-ops": runningOps(request),
    dispatch: [closeExportModal, working],
    http: {
      method: ":post",
      uri: `/drafts/${state.edit?.draft?.id}/export`,
      "gives-up?": true,
      params: { ...request, scenes, "server-export?": true },
      then: event(":schedule.sides/exported", {}),
      "on-error": event(":schedule.sides/export-failed", {}),
    },
  };
});

handle(":schedule.sides/exported", ({ state }, { reply }) => ({
  "apply-ops": runningOps(),
  metrics: [["schedule--exported", { "schedule-script-id": editedScriptId(state), kind: "sides" }]],
  "dispatch-after": [event(":scripts/save-export", { reply })],
}));

handle(":schedule.sides/export-failed", ({ text }, { reply }) => {
  const reason = reply?.status === 422 ? getIn(reply.response, [":error"]) : undefined;
  const message = text("sides/export-failed", "Error exporting sides. Please try again or contact support.");
  const told =
    typeof reason === "string"
      ? failure(refusalText(text, reason))
      : failure(message, { "contact-support?": true });
  return { "apply-ops": runningOps(), dispatch: [told] };
});

const originOf = (state: State) => ({
  "script-id": editedScriptId(state),
  "draft-id": state.edit?.draft?.id,
  "change-id": outboxBaseId(state),
});

function preparing({ text }: HandlerContext, request: Pick<MutationRequest, "action" | "file">): Effects {
  const message = text(
    "production/prepare-failed",
    "Error preparing distribution. Please try again or contact support.",
  );
  return {
    dispatch: [closeExportModal],
    mutate: [
      {
        ...request,
        "working-notice": true,
        then: event(":schedule.distro/prepared", {}),
        "error-notice": { "default-message": message, "contact-support?": true },
      },
    ],
  };
}

handle(":schedule.sides/distribute", (context, { "day-id": dayId }) => {
  const { title, date, scenes } = sidesOf(context, dayId);
  if (scenes.length === 0)
    return {
      dispatch: [
        failure(context.text("sides/nothing-to-distribute", "No scenes to distribute for this day.")),
      ],
    };
  const sides = {
    ...originOf(context.state),
    kind: ":sides",
    filename: title,
    date,
    scenes,
    ...writersClock(context.now),
  } as const;
  return preparing(context, { action: action(":production.distro/prepare-sides", sides) });
});

handle(
  ":schedule.distro/pdf-ready",
  (_, { base64 = "", "pdf-data": data = base64, filename, kind, date }) => {
    const bytes = Uint8Array.from(atob(data), (letter) => letter.charCodeAt(0));
    const file = new File([bytes], filename, { type: "application/pdf" });
    return { dispatch: [event(":schedule.distro/upload-pdf", { file, filename, kind, date })] };
  },
);

handle(":schedule.distro/upload-pdf", (context, { file, ...report }) => {
  const named = { ...originOf(context.state), ...report };
  return preparing(context, { action: action(":production.distro/prepare-call-sheet", named), file });
});
