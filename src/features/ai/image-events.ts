import { errorNotice } from "@client/core/errors/error-notice";
import type { Effects } from "@client/core/loop/effects";
import { type AppEvent, event, type HandlerContext, handle } from "@client/core/loop/events";
import { query } from "@client/core/views/queries";
import { askService } from "@client/sync/ask-service";
import { paragraphById } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";

type OfCard = { readonly "card-id": ParagraphId };
type OfImage = { readonly "paragraph-id": ParagraphId };
type Failure = { readonly reason?: string };
type VideoRequest = { readonly "paragraph-id"?: ParagraphId; readonly "note-id"?: ParagraphId };

declare module "@client/core/state/state" {
  interface EditState {
    readonly "image-gen"?: { readonly "loading?"?: boolean; readonly videos?: unknown } | null;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    /** Has a picture made from what a card says. */
    ":ai.image-gen/for-card": OfCard;
    ":ai.image-gen/for-card-confirmed": OfCard;
    ":ai.image-gen/for-note": OfImage & { readonly "note-id": ParagraphId };
    ":ai.image-gen/for-card-done": object;
    ":ai.image-gen/for-note-done": object;
    ":ai.image-gen/empty-card": object;
    ":ai.image-gen/for-card-failed": Failure;
    ":ai.image-gen/for-note-failed": Failure;
    ":ai.video-gen/request": VideoRequest;
    ":ai.video-gen/not-sent": OfImage;
    ":ai.image-gen/video-done": OfImage;
    ":ai.image-gen/video-failed": OfImage & Failure;
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":ai.image-gen/loading?": () => boolean | undefined;
    ":ai.video-gen/generating?": (id: ParagraphId) => boolean | undefined;
  }
}

export const generationPath = [":edit", ":image-gen"];
const loadingPath = [...generationPath, ":loading?"];
const videoPath = (id: ParagraphId) => [...generationPath, ":videos", id];

query(":ai.image-gen/loading?", () => loadingPath);
query(":ai.video-gen/generating?", videoPath);

const warning = (message: string): AppEvent => event(":notifications/show", { kind: ":warn", message });

function generate(
  context: HandlerContext,
  id: ":ai.image-gen/for-card" | ":ai.image-gen/for-note",
  request: object,
): Effects {
  if (context.state.edit?.["image-gen"]?.["loading?"])
    return {
      dispatch: [
        warning(context.text("ai.image-gen/busy", "Image generation already in progress. Please wait.")),
      ],
    };
  const message = context.text("ai.image-gen/started", "Image generation started. This may take a while.");
  return {
    "apply-ops": [{ p: loadingPath, set: true }],
    dispatch: [
      event(":notifications/flash", { kind: ":info", message, "disappear-after": 3000 }),
      askService(context, id, request, event(":ai.image-gen/for-card-done", {})),
    ],
  };
}

handle(":ai.image-gen/for-card", ({ state, text }, card) => {
  const confirmed = event(":ai.image-gen/for-card-confirmed", card);
  if (paragraphById(state, card["card-id"])?.content?.t.trim()) return { "dispatch-after": [confirmed] };
  const info = { "paragraph-id": card["card-id"] };
  const prompt = event(":ui.prompt/open", {
    message: text(
      "ai.image-gen/confirm-empty",
      "This card has no description. Generate anyway? Results may not be optimal.",
    ),
    then: confirmed,
    "cancel-event": event(":main-modal/open", { component: ":card-images", info, "shadow?": true }),
  });
  return { dispatch: [prompt] };
});

handle(":ai.image-gen/for-card-confirmed", (context, card) =>
  generate(context, ":ai.image-gen/for-card", card),
);
handle(":ai.image-gen/for-note", (context, place) => generate(context, ":ai.image-gen/for-note", place));

const ended = (...notices: AppEvent[]): Effects => ({
  "apply-ops": [{ p: loadingPath, set: false }],
  dispatch: notices,
});

// The service words its reasons for the writer.
const failed = ({ text }: HandlerContext, { reason }: Failure) =>
  ended(errorNotice(reason ?? text("ai.image-gen/failed", "Image generation failed. Please try again.")));

handle(":ai.image-gen/for-card-done", () => ended());
handle(":ai.image-gen/for-note-done", () => ended());
handle(":ai.image-gen/empty-card", ({ text }) =>
  ended(warning(text("ai.image-gen/empty-card", "Card has no title or content"))),
);
handle(":ai.image-gen/for-card-failed", failed);
handle(":ai.image-gen/for-note-failed", failed);

function videoProblem({ state, text }: HandlerContext, request: VideoRequest): string | undefined {
  const image = paragraphById(state, request["paragraph-id"]);
  const note = paragraphById(state, request["note-id"]);
  if (!request["paragraph-id"]) return text("ai.video-gen/no-image-paragraph", "No image paragraph selected");
  if (!request["note-id"]) return text("ai.video-gen/no-note", "No note selected");
  if (!image) return text("ai.video-gen/paragraph-not-found", "Selected paragraph not found");
  if (image.kind !== ":image")
    return text("ai.video-gen/must-be-image", "Selected paragraph must be an image");
  if (!note) return text("ai.video-gen/note-not-found", "Selected note not found");
  if (note.kind !== ":document/note")
    return text("ai.video-gen/must-be-note", "Target must be a note paragraph");
  if (!image["image-id"])
    return text("ai.video-gen/no-content", "Image has no content to generate video from");
  return undefined;
}

handle(":ai.video-gen/request", (context, request) => {
  const problem = videoProblem(context, request);
  const id = request["paragraph-id"];
  if (problem || !id) return { dispatch: [warning(problem ?? "")] };
  const notSent = event(":ai.video-gen/not-sent", { "paragraph-id": id });
  return {
    "apply-ops": [{ p: videoPath(id), set: true }],
    dispatch: [askService(context, ":ai.video-gen/request", request, notSent)],
  };
});

const videoEnded = ({ "paragraph-id": id }: OfImage, ...notices: AppEvent[]): Effects => ({
  "apply-ops": [{ p: videoPath(id), set: false }],
  dispatch: notices,
});

handle(":ai.video-gen/not-sent", (_, image) => videoEnded(image));

handle(":ai.image-gen/video-done", ({ text }, image) => {
  const message = text("ai.video-gen/done", "Video generated successfully");
  return videoEnded(
    image,
    event(":notifications/show", { kind: ":success", message, "disappear-after": 5000 }),
  );
});

handle(":ai.image-gen/video-failed", ({ text }, failure) => {
  const title = text("ai.video-gen/failed", "Video generation failed");
  return videoEnded(
    failure,
    event(":notifications/show", { kind: ":error", title, message: failure.reason }),
  );
});
