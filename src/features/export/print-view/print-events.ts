import { sendToHost } from "@client/core/channels/host";
import { log } from "@client/core/errors/log";
import { type Effects, effect } from "@client/core/loop/effects";
import { type AppEvent, event, handle, receivedEvent } from "@client/core/loop/events";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { query } from "@client/core/views/queries";
import type { OpenPrint, PrintRequest } from "./print-views";
import { PRINT_VIEW_ID } from "./readiness";

type Attempt = { readonly id: string; readonly "attempt-id": string };

type PrintedElement = {
  readonly "element-id": string;
  readonly filename: string;
  readonly "landscape?": boolean;
};

declare module "@client/core/state/state" {
  interface EditState {
    readonly "print-view"?: OpenPrint | null;
    readonly "print-view-ready"?: {
      readonly "attempt-id"?: string;
      readonly "images-ready?"?: boolean;
      readonly "printed?"?: boolean;
    } | null;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    ":print-view/open": PrintRequest;
    ":print-view/close": { readonly id: string };
    ":print-view/attempt-started": Attempt;
    ":print-view/images-loaded": Attempt;
    ":print-view/content-changed": { readonly id: string };
    ":print-view/print-if-ready": Attempt;
    /** From the app around the page, which adds the PDF in Base64. */
    ":print-view/pdf-ready": { readonly base64?: string; readonly filename?: string };
    ":print-view/failed": { readonly kind: string; readonly message?: string };
  }
}

declare module "@client/core/loop/effects" {
  interface Effects {
    readonly "print-element"?: PrintedElement;
    readonly "element-to-pdf"?: PrintedElement & {
      readonly "on-success": AppEvent | undefined;
      readonly "on-error": AppEvent;
    };
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":print-view": () => OpenPrint | null | undefined;
    ":print-view/open?": () => boolean;
  }
}

const view = [":edit", ":print-view"] as const;
const ready = [":edit", ":print-view-ready"] as const;

const countedKinds = [":call-sheet", ":oneliner", ":shot-list", ":storyboard", ":dood"];

query(":print-view", () => view);
query(":print-view/open?", () => ({ inputs: [[":print-view"]], derive: Boolean }));

const openView = (state: State, id: string) => {
  const open = state.edit?.["print-view"];
  return open?.id === id ? open : undefined;
};

handle(":print-view/open", ({ newId }, request) => ({
  "apply-ops": [
    setAt(view, Object.assign({ id: newId() }, request)),
    setAt(ready, request["printed?"] ? { "printed?": true } : null),
  ],
}));

handle(":print-view/close", ({ state }, { id }) =>
  openView(state, id) ? { "apply-ops": [view, ready].map((p) => ({ p, set: null })) } : undefined,
);

// `printed?` stays: a co-writer's edit must not bring the printer's dialog up again.
handle(":print-view/attempt-started", ({ state }, { id, "attempt-id": attemptId }) => {
  if (!openView(state, id)) return;
  const set = { ...state.edit?.["print-view-ready"], "attempt-id": attemptId, "images-ready?": false };
  return { "apply-ops": [setAt(ready, set)] };
});

handle(":print-view/content-changed", ({ state }, { id }) =>
  openView(state, id) ? { "apply-ops": [setAt([...ready, ":images-ready?"], false)] } : undefined,
);

handle(":print-view/images-loaded", ({ state }, attempt) => {
  if (state.edit?.["print-view-ready"]?.["attempt-id"] !== attempt["attempt-id"]) return;
  return {
    "apply-ops": [setAt([...ready, ":images-ready?"], true)],
    "dispatch-after": [event(":print-view/print-if-ready", attempt)],
  };
});

handle(":print-view/print-if-ready", ({ state }, { id, "attempt-id": attemptId }) => {
  const print = openView(state, id);
  const readiness = state.edit?.["print-view-ready"];
  if (!print || readiness?.["attempt-id"] !== attemptId) return;
  if (!readiness["images-ready?"] || readiness["printed?"]) return;
  log.info("editor.events.print-view", id, attemptId);
  const counted = { "schedule-script-id": state.edit?.draft?.["script-id"], kind: print.kind.slice(1) };
  const isCounted = !print["distro?"] && countedKinds.includes(print.kind);
  return {
    "apply-ops": [setAt([...ready, ":printed?"], true)],
    "dispatch-after": [event(":spinner/stop")],
    metrics: isCounted ? [["schedule--exported", counted]] : [],
    ...output(state, print),
  };
});

/** Only an app around the page can make a PDF of an element; a browser prints it. */
function output(state: State, print: OpenPrint): Effects {
  const { "app?": isApp, "desktop?": isDesktop } = state["env-info"] ?? {};
  const element = { "element-id": PRINT_VIEW_ID, "landscape?": Boolean(print["landscape?"]) };
  const close = [event(":print-view/close", { id: print.id })];
  if (!isApp) return { "print-element": { ...element, filename: print.title } };
  if (isDesktop && !print["distro?"])
    return { "print-element": { ...element, filename: print.title }, dispatch: close };
  const done = print["distro?"]
    ? receivedEvent([":schedule.distro/pdf-ready", { kind: print.kind, date: print.date }])
    : event(":print-view/pdf-ready");
  return {
    "element-to-pdf": {
      ...element,
      filename: print.filename ?? `${print.title}.pdf`,
      "on-success": done,
      "on-error": event(":print-view/failed", { kind: print.kind }),
    },
    dispatch: close,
  };
}

handle(":print-view/pdf-ready", (_, { base64, filename }) => ({
  "host/events": [[":file/save", { filename, ext: "pdf", format: ":pdf", base64 }]],
}));

handle(":print-view/failed", ({ text }, { kind, message }) => ({
  dispatch: [
    event(":notifications/show", {
      kind: ":error",
      message: text("export/error", "Error while exporting."),
      "contact-support?": true,
    }),
  ],
  "error-tracker": { "error-msg": "export--export-error", severity: "warning", params: { kind, message } },
}));

/** The element as a page of its own, with the window's styles. Its title is offered as the name of a file. */
function pageOf({ document }: Window, elementId: string, name: string): string {
  const styles = Array.from(
    document.querySelectorAll("style, link[rel=stylesheet]"),
    (each) => each.outerHTML,
  );
  const base = Object.assign(document.createElement("base"), { href: document.baseURI }).outerHTML;
  const title = Object.assign(document.createElement("title"), { textContent: name }).outerHTML;
  const body = document.getElementById(elementId)?.outerHTML ?? "";
  return `<!doctype html><meta charset="utf-8">${title}${base}${styles.join("")}<body>${body}</body>`;
}

effect("print-element", ({ "element-id": elementId, filename, ...rest }, { platform: { window } }) => {
  if (window.desktopHost)
    return sendToHost(window, [":app/print-element", { ...rest, html: pageOf(window, elementId, filename) }]);
  // The printer's dialog blocks, so it waits for the event's end.
  window.setTimeout(() => window.print());
});

effect("element-to-pdf", ({ "element-id": elementId, ...rest }, { platform: { window } }) => {
  const name = rest.filename.replace(/\.pdf$/, "");
  sendToHost(window, [":app/html-to-pdf", { ...rest, html: pageOf(window, elementId, name) }]);
});
