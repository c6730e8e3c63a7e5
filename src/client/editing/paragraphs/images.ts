import { withEntry } from "@client/core/channels/backend-request";
import { offlineRefusal } from "@client/core/errors/offline-refusal";
import { type Effects, effect } from "@client/core/loop/effects";
import { eventList } from "@client/core/loop/event-list";
import { type AppEvent, event, type HandlerContext, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import type { MutationRequest } from "@client/core/records/mutate";
import { action } from "@client/core/records/mutations";
import type { Topic } from "@client/core/routes/topics";
import { openDraftId } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { entries, equal, setOf, type ValueSet } from "@model/data";
import { takesPictures } from "@model/document/containers";
import { imagePrintSize, type Pixels } from "@model/document/lines/image-size";
import { newParagraph } from "@model/document/new-paragraph";
import { type OrderPath, orderIds, type Paragraph, paragraphById } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { isScriptFile } from "@model/files/import/file-names";
import type { ReadParagraph } from "@model/files/markdown-reader";
import { returnToCaret } from "../focus/focus-events";
import { focusedId, neighbourOf, takesCaret, writableBeside } from "../focus/focus-ops";
import { rangeIn } from "../focus/text-place";
import { insertParagraphsAfter } from "./insert-events";
import { defaultKind } from "./kind-choices";
import { setFieldsOp } from "./set-fields-op";

type Place = {
  readonly "after-paragraph-id": ParagraphId;
  readonly "order-path": OrderPath;
  /** The picture takes the place of that paragraph's own. */
  readonly "replace?"?: boolean;
};

declare module "@client/core/state/state" {
  interface EditState {
    /** The paragraph whose drop box is open. */
    readonly "image-drop-id"?: ParagraphId | null;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    /** Stores a picture with the script; `then` gets `image-id`, `script-id` and `dimensions`. */
    ":image/upload": {
      readonly "upload-file"?: Blob;
      readonly then: AppEvent;
    };
    /** Sends a request with the picture that is its file, once that fits. */
    ":image/send": MutationRequest & { readonly file: Blob };
    ":image/fitted": { readonly request: MutationRequest; readonly "upload-file"?: Blob };
    ":image/uploaded": Place & { readonly "image-id"?: string; readonly dimensions?: Pixels };
    /** Has the service fetch a pasted picture from its source once more. */
    ":image/retry-upload": { readonly "paragraph-id": ParagraphId };
    /** Pictures that the text shows as missing have come after all: `paragraphs` are those that were asked for. */
    ":image/retried": {
      readonly asked: readonly ReadParagraph[];
      readonly paragraphs?: readonly Paragraph[];
    };
    /** Asks for a file to put in after the paragraph. */
    ":image/choose": { readonly "paragraph-id": ParagraphId; readonly "order-path": OrderPath };
    ":image/close-drop-box": null;
    /** Tells which files stay out: of those that come at once a text takes the first. */
    ":image/others-left-out": { readonly files: readonly File[] };
    ":image/prepare-failed": { readonly "mutation/error"?: string };
    /** The service's answer. A paragraph whose picture it couldn't store still names the source. */
    ":paste/remote-images-uploaded": {
      readonly topic: Topic;
      readonly paragraphs?: readonly ReadParagraph[];
      /** The writer no longer waits for the answer, and gets the text before its pictures. */
      readonly "closed?"?: boolean;
    };
  }
}

declare module "@client/core/loop/effects" {
  interface Effects {
    /** Lets the writer choose a picture; the event gets it as `image-file` and `mime-type`. */
    readonly "choose-image"?: AppEvent;
  }
}

/** What is pasted as soon as the service has fetched its pictures. The answer may find the writer elsewhere. */
type WaitingPaste = { readonly paste: AppEvent; readonly ids: ValueSet<ParagraphId> };

declare module "@client/ui/interface-state" {
  interface WindowInterface {
    readonly "waiting-pastes"?: readonly WaitingPaste[];
  }
}

export const imageTypes: ReadonlySet<string | undefined> = new Set([
  "image/gif",
  "image/jpeg",
  "image/png",
  "image/jpg",
]);

effect("choose-image", (then, { dispatch, platform }) => {
  const input = platform.window.document.createElement("input");
  input.type = "file";
  input.accept = [...imageTypes].join(",");
  input.onchange = () => {
    const file = input.files?.[0];
    if (file) dispatch(withEntry(withEntry(then, ":image-file", file), ":mime-type", file.type));
  };
  input.click();
});

handle(":image/choose", (_, place) => ({ "choose-image": event(":image/prep-upload", place) }));

const dropTarget = (id: ParagraphId) => [":edit", ":paragraphs", id, ":image-drop-target?"] as const;

handle(":images/add", ({ state }) => {
  const id = focusedId(state);
  return (
    id && {
      "dispatch-first": [event(":image/close-drop-box")],
      "apply-ops": [setAt(dropTarget(id), true), setAt([":edit", ":image-drop-id"], id)],
    }
  );
});

handle(":image/close-drop-box", ({ state }) => {
  const id = state.edit?.["image-drop-id"];
  if (!id) return;
  return {
    "apply-ops": [setAt(dropTarget(id), false), setAt([":edit", ":image-drop-id"], null)],
  };
});

// An open drop box lights up as soon as a file is over the window.
handle(":paragraphs/drag-over-file", ({ state }, drag) => {
  const id = state.edit?.["image-drop-id"];
  if (id) return { "apply-ops": [setAt([":edit", ":paragraphs", id, ":file-drag?"], !drag?.["leave?"])] };
});

const warning = (message: string) =>
  event(":notifications/show", { kind: ":warn", message, "report?": true });

/** Uploads a picture for the open draft. Who closes the notice goes on writing, and the picture comes in later. */
export const addPicture = ({ text }: HandlerContext, file: File, then: AppEvent): Effects => ({
  "dispatch-first": [
    event(":spinner/start", {
      title: text("image/adding", "Adding image"),
      messages: [text("processing", "Processing...")],
      "modal?": true,
      "close-event": event(":spinner/stop"),
    }),
  ],
  "resize-image": {
    "image-file": file,
    then: event(":image/upload", { then }),
    "on-error": event(":image/prepare-failed"),
  },
});

/** What the text doesn't take. A script or document becomes one of its own elsewhere. */
export function unsupportedFile({ text }: HandlerContext, { name, type }: File): AppEvent {
  const refusal = text("image/not-supported", "%1 not supported", [type || name]);
  const way = text("image/import-on-desk", "Drop this file on the desk to import it.");
  return warning(isScriptFile(name) ? `${refusal}. ${way}` : refusal);
}

const MOST_NAMES = 5;

/** Names the files that nothing is made of. */
export function leftOut({ text }: HandlerContext, files: readonly File[], taken: readonly File[]): string[] {
  const names = files.filter((file) => !taken.includes(file)).map(({ name }) => `"${name}"`);
  const shown = [...names.slice(0, MOST_NAMES), ...(names.length > MOST_NAMES ? ["..."] : [])].join(", ");
  return names.length > 0 ? [text("desk/left-out", "Not imported: %1.", [shown])] : [];
}

export const leftOutNotices = (...files: Parameters<typeof leftOut>): readonly AppEvent[] =>
  leftOut(...files).map((message) =>
    event(":notifications/show", { kind: ":warn", message, "disappear-after": 10_000 }),
  );

handle(":image/others-left-out", (context, { files }) => ({
  dispatch: leftOutNotices(context, files, files.slice(0, 1)),
}));

handle(":image/prep-upload", (context, payload) => {
  const {
    "image-file": file,
    "mime-type": type,
    "paragraph-id": id,
    "order-path": path,
    "replace?": replaces,
  } = payload;
  const endDrag = [event(":paragraphs/drag-over-file", { "leave?": true }), event(":image/close-drop-box")];
  if (!file) return { dispatch: endDrag };
  // Among cards it would be a card itself.
  if (!imageTypes.has(type) || !takesPictures(path))
    return { dispatch: [...endDrag, unsupportedFile(context, file)] };
  const refused = offlineRefusal(context);
  if (refused) return mergeEffects({ dispatch: endDrag }, refused);
  const then = event(":image/uploaded", {
    "after-paragraph-id": id,
    "order-path": path,
    "replace?": replaces,
  });
  return mergeEffects(
    { "dispatch-first": [event(":text-format-menu/close"), ...endDrag] },
    addPicture(context, file, then),
  );
});

handle(":image/upload", ({ asked }, { "upload-file": file, then }) => {
  const id = openDraftId(asked);
  const failed = event(":image/prepare-failed");
  if (!id || !file) return { dispatch: [failed] };
  return {
    mutate: [
      {
        action: action(":scripts/add-image", { "draft-id": id }),
        file,
        then,
        "on-error": failed,
      },
    ],
  };
});

handle(":image/send", (_, request) => ({
  "resize-image": {
    "image-file": request.file,
    then: event(":image/fitted", { request }),
    "on-error": request["on-error"] ?? event(":image/prepare-failed"),
  },
}));

handle(":image/fitted", (_, { request, "upload-file": file }) => ({
  mutate: file && [{ ...request, file }],
}));

const failure = ({ text }: HandlerContext, reason?: string) =>
  event(":notifications/show", {
    kind: ":error",
    message: reason ?? text("image/failed", "Error uploading image."),
  });

handle(":image/prepare-failed", (context, payload) => ({
  dispatch: [event(":spinner/stop"), failure(context, payload?.["mutation/error"])],
}));

const showPicture = (paragraph: Paragraph, imageId: string, size: Pixels) =>
  setFieldsOp(paragraph, [":image-id", imageId], [":dims-px", size], [":dims-printed", imagePrintSize(size)]);

handle(":image/uploaded", (context, { "image-id": imageId, dimensions, "order-path": path, ...place }) => {
  const { state } = context;
  const above = place["after-paragraph-id"];
  const stop = { "dispatch-first": [event(":spinner/stop")] };
  const ids = orderIds(state, path);
  const replaced = place["replace?"] && paragraphById(state, above);
  // The paragraph may have gone while the picture was on its way, or stand elsewhere by now.
  const isThere = ids.includes(above);
  const anchor = replaced || paragraphById(state, isThere ? above : ids.at(-1));
  if (!imageId || !dimensions || !anchor) return { ...stop, dispatch: [failure(context)] };
  if (replaced) return { ...stop, "document-ops": [showPicture(replaced, imageId, dimensions)] };
  const picture = newParagraph(":image", {
    "image-id": imageId,
    "dims-px": dimensions,
    "dims-printed": imagePrintSize(dimensions),
  });
  // Whoever has begun a line for the picture would find it empty above.
  const isBegun = anchor.kind === defaultKind(state, path) && !anchor.content?.t;
  const next = isBegun ? anchor : neighbourOf(state, path, anchor.id, ":down");
  const isClosed = state.ui?.spinner?.["modal?"] === false;
  const isAtEnd = rangeIn(state, anchor.id)?.[0] === (anchor.content?.t.length ?? 0);
  // Who is in the middle of a sentence doesn't go on in the next paragraph; at its end one goes on below the picture.
  const staysInText = next !== undefined && takesCaret(next) && (isBegun || isClosed || !isAtEnd);
  const line = newParagraph(defaultKind(state, path));
  return mergeEffects(
    stop,
    insertParagraphsAfter(state, {
      "after-paragraph-id": (isBegun ? neighbourOf(state, path, anchor.id, ":up") : anchor)?.id ?? null,
      paragraphs: staysInText ? [picture] : [picture, line],
      path,
      "dismissed?": staysInText || isClosed,
      "no-scroll?": isClosed,
    }),
    staysInText && !isClosed ? { dispatch: eventList(returnToCaret(state)) } : undefined,
  );
});

handle(":image/remove", ({ state }, { "paragraph-id": id, "order-path": path }) => {
  const picture = paragraphById(state, id);
  if (!picture) return;
  const anchor = neighbourOf(state, path, id, ":up")?.id ?? null;
  const remove = { paragraphs: [picture], path, "after-paragraph-id": anchor };
  if (writableBeside(state, path, id, ":up") || writableBeside(state, path, id, ":down"))
    return { "dispatch-after": [event(":remove-paragraphs-after", remove)] };
  // There must always be a paragraph to type in.
  const line = newParagraph(defaultKind(state, path));
  return mergeEffects(
    { "document-ops": [[":remove-paragraphs-after", remove]] },
    insertParagraphsAfter(state, { "after-paragraph-id": anchor, paragraphs: [line], path }),
  );
});

handle(":image/retry-upload", (context, { "paragraph-id": id }) => {
  const refused = offlineRefusal(context);
  if (refused) return refused;
  const picture = paragraphById(context.state, id);
  const source = picture?.["source-url"];
  if (!picture || !source) return;
  // Its size may have been a guess.
  const { "dims-px": _, ...unsized } = picture;
  const paragraphs = [{ ...unsized, "__image-src": source }];
  const then = event(":image/retried", { asked: paragraphs });
  return { dispatch: [event(":paste/upload-remote-images", { "paste-params": then, paragraphs })] };
});

handle(":image/retried", ({ state }, { asked, paragraphs = [] }) => {
  const all = Array.from(entries(state.document?.paragraphs), ([, each]) => each);
  const operations = asked.flatMap(({ "__image-src": source }, index) => {
    const { "image-id": id, "dims-px": size } = paragraphs[index] ?? {};
    if (!source || !id || !size) return [];
    const missing = all.filter((each) => each["source-url"] === source && !each["image-id"]);
    return missing.map((picture) => showPicture(picture, id, size));
  });
  return { "document-ops": operations };
});

const waitingPath = [":ui", ":waiting-pastes"] as const;
const waitingPastes = (state: State) => state.ui?.["waiting-pastes"] ?? [];
/** When the line is lost no answer comes, and the paste goes on without its pictures. */
const PATIENCE_MS = 60_000;

const idsOf = (paragraphs: readonly Paragraph[]) => setOf(paragraphs.map(({ id }) => id));

handle(":paste/upload-remote-images", ({ state, text }, { "paste-params": paste, paragraphs }) => {
  const topic = state.topic!;
  const count = paragraphs.filter((paragraph) => paragraph["__image-src"]).length;
  const goOn = event(":paste/remote-images-uploaded", { paragraphs, topic });
  return {
    "apply-ops": [setAt(waitingPath, [...waitingPastes(state), { paste, ids: idsOf(paragraphs) }])],
    dispatch: [
      event(":spinner/start", {
        title:
          count === 1
            ? text("image/uploading-one", "Uploading 1 image...")
            : text("image/uploading", "Uploading %1 images...", [count]),
        messages: Array.from({ length: count }, (_, index) =>
          text("image/nth", "Image %1 of %2", [index + 1, count]),
        ),
        "modal?": true,
        "close-event": event(":paste/remote-images-uploaded", { paragraphs, topic, "closed?": true }),
      }),
      { event: goOn, "delay-ms": PATIENCE_MS },
    ],
    backend: [[":editor/upload-remote-images", { paragraphs, topic }]],
  };
});

/** A picture that couldn't be fetched keeps its place and its source, for another try. */
const settled = ({ "__image-src": source, ...paragraph }: ReadParagraph): Paragraph =>
  source ? { ...paragraph, "source-url": source } : paragraph;

handle(":paste/remote-images-uploaded", (context, { topic, paragraphs = [], "closed?": isClosed }) => {
  const { state } = context;
  const ids = idsOf(paragraphs);
  const waiting = waitingPastes(state).find((each) => equal(each.ids, ids));
  // An answer may come after the waiting has ended.
  if (!waiting) return;
  const then = withEntry(waiting.paste, ":paragraphs", paragraphs.map(settled));
  const others = waitingPastes(state).filter((each) => each !== waiting);
  const late = { ids, paste: event(":image/retried", { asked: paragraphs }) };
  const isLost = !isClosed && paragraphs.some((paragraph) => paragraph["__image-src"]);
  return {
    "apply-ops": [setAt(waitingPath, isClosed ? [...others, late] : others)],
    dispatch: [
      event(":spinner/stop"),
      event(":transition/answer", { topic, then }),
      ...(isLost ? [failure(context)] : []),
    ],
  };
});
