// How an export ends.
import type { Effects } from "@client/core/loop/effects";
import { eventList } from "@client/core/loop/event-list";
import { type AppEvent, event, type HandlerContext, handle } from "@client/core/loop/events";
import { editedScriptId } from "@client/core/records/script-records";
import { getIn } from "@model/data";
import type { ExportForm, ExportRequest } from "@model/files/export-form";
import { FORM, isDialogOpen, isExportTopic, rememberedPath, runningOps, toRemember } from "./export-state";
import { missingText, warnings } from "./save-file";

/** A file that the service has built. */
export type ExportAnswer = {
  readonly title: string;
  readonly ext: string;
  readonly url: string;
  /** Characters that no font has. */
  readonly missing?: readonly string[];
};

declare module "@client/core/loop/events" {
  interface Events {
    ":scripts/save-export": {
      /** The form to remember. */
      readonly settings?: ExportForm | undefined;
      readonly "unsynced-at-start?"?: boolean;
      readonly reply?: ExportAnswer;
    };
    ":scripts/finish-export": null;
    /** The desktop host could not fetch the file or write it. */
    /** `told?`: the host has said why. */
    ":file/save-error": { readonly error?: object; readonly "told?"?: boolean };
  }
}

export const localLimits = [
  "Outlines and comments cannot be exported locally yet",
  "No images while the service cannot be reached",
];

/** A browser may block the new window without a word, so a notice offers the file too. */
function delivery({ state, text }: HandlerContext, { url, title, ext }: ExportAnswer): Effects {
  if (state["env-info"]?.["app?"])
    return { "host/events": [[":file/save", { url, title, ext, "draft-id": state.edit?.draft?.id }]] };
  // By its path: the service may know itself under another name than this page does.
  const open = event(":open-link", { "backend-path": new URL(url).pathname, target: "_blank" });
  const ready = event(":notifications/show", {
    "notification-id": ":export/ready",
    kind: ":success",
    message: text("export/ready", "Your export is ready."),
    button: { label: text("export/open-file", "Open file"), event: open },
    "disappear-after": 15_000,
  });
  return { "dispatch-after": [open, ready] };
}

handle(":scripts/save-export", (context, { settings, reply, "unsynced-at-start?": wasUnsent }) => {
  const { state, asked, text } = context;
  if (!reply?.url) return { dispatch: [event(":export/failed")] };
  const remembers = settings && isExportTopic(asked.topic) && editedScriptId(asked);
  return {
    ...delivery(context, reply),
    "error-tracker": Boolean(wasUnsent) && { "error-msg": "export--not-outbox-clean", severity: "warning" },
    dispatch: [
      ...warnings(
        wasUnsent &&
          text("export/unsynced", "Some parts of your document may be different than your PDF export."),
        missingText(text, reply.missing),
      ),
      ...(remembers ? [event(":settings/set", { p: rememberedPath(asked), v: toRemember(settings) })] : []),
      // The desktop host says when it has saved the file.
      ...(state["env-info"]?.["desktop?"] ? [] : [event(":scripts/finish-export")]),
    ],
  };
});

handle(":scripts/finish-export", ({ state }) => ({
  "apply-ops": runningOps(),
  "dispatch-after": isDialogOpen(state)
    ? // One that was opened since is for the next export.
      eventList(
        state.edit?.["doc-menu"]?.["export-begun?"] && event(":export-dialog/toggle", { "close?": true }),
      )
    : [event(":ui/set-value", { setting: FORM })],
}));

handle(":file/save-error", (_, payload) =>
  payload?.["told?"]
    ? { "apply-ops": runningOps() }
    : { dispatch: [event(":export/failed", { "local?": true, error: payload?.error })] },
);

const localOffer = ({ text }: HandlerContext, params: ExportRequest): AppEvent =>
  event(":ui.prompt/open", {
    message: text("export/error-title", "Error while exporting"),
    info: [
      text(
        "export/offer-local",
        "Something went wrong loading a PDF from our servers. Do you want to create a PDF locally? This feature is in beta and has certain limitations:",
      ),
      ...localLimits,
    ],
    "info-kind": ":warn",
    buttons: [
      {
        label: text("export/try-local", "Try Local export"),
        event: event(":export/local-pdf", { params }),
        "primary-button?": true,
      },
      { label: text("contact-support", "Contact Support"), event: event(":export-dialog/contact-support") },
    ],
  });

handle(":export/failed", (context, failure) => {
  const { state, text } = context;
  const { "local?": isLocal, params, error, reply } = failure ?? {};
  const reason = reply?.status === 422 ? getIn(reply.response, [":error"]) : undefined;
  const warning = (message: string) =>
    event(":notifications/show", {
      "notification-id": ":export/ready",
      kind: ":warn",
      message,
      "disappear-after": 8000,
    });
  const mayBuildHere = !isLocal && typeof reason !== "string" && state["env-info"]?.["desktop?"];
  const offer = params && mayBuildHere ? localOffer(context, params) : undefined;
  const tell = (): AppEvent => {
    if (typeof reason === "string") return warning(reason);
    if (reply?.status === 0)
      return warning(
        text("export/offline", "This export needs the connection. Please try again when you are online."),
      );
    const message = text("export/error", "Error while exporting.");
    return event(":notifications/show", {
      kind: ":error",
      message,
      "contact-support?": true,
      "report?": true,
    });
  };
  return {
    "apply-ops": runningOps(),
    ...(isDialogOpen(state) && { "focus-field": true }),
    "error-tracker": Boolean(error) && {
      "error-msg": "export--export-error",
      "error-obj": error,
      severity: "warning",
    },
    // A question covers the page, and an export may fail long after its dialog was closed.
    ...(offer && { "after-typing": offer }),
    dispatch: [
      event(":ui/toggle-off", { flag: ":production.distro/start-after-export" }),
      ...(offer ? [] : [tell()]),
    ],
  };
});
