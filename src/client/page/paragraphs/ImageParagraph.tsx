import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { uploadUrl } from "@client/ui/asset-url";
import { IconButton } from "@client/ui/buttons/IconButton";
import { LoadingDots } from "@client/ui/displays/Dots";
import { Icon } from "@client/ui/icons/Icon";
import { ImageUpload } from "@client/ui/inputs/ImageUpload";
import { classes } from "@client/ui/styles/colors";
import { lookup } from "@model/data";
import type { OrderPath, Paragraph } from "@model/document/paragraph";
import { lines } from "./paragraph-box";

declare module "@model/document/paragraph" {
  interface Paragraph {
    /** Where a pasted picture came from. */
    readonly "source-url"?: string | null;
    /** The picture belongs to this template, not to the script. */
    readonly "template-id"?: string | null;
  }
}

type Props = { readonly orderPath: OrderPath; readonly paragraph: Paragraph; readonly isReadOnly?: boolean };

export const uploadEvent = (orderPath: OrderPath, id: Paragraph["id"], file: File, replaces = false) =>
  event(":image/prep-upload", {
    "image-file": file,
    "mime-type": file.type,
    "order-path": orderPath,
    "paragraph-id": id,
    "replace?": replaces,
  });

const toolOf = (label: string) => ({ size: 16, keepFocus: true, tooltip: label, "aria-label": label });

function RemoveButton({ orderPath, paragraph: { id } }: Props) {
  const { text } = useApp();
  return (
    <IconButton
      icon=":ui/trash"
      {...toolOf(text("paragraph.image/remove", "Remove image"))}
      onClick={event(":image/remove", { "paragraph-id": id, "order-path": orderPath })}
    />
  );
}

function MissingPicture(props: Props) {
  const { orderPath, paragraph, isReadOnly } = props;
  const { id } = paragraph;
  const { dispatch, text } = useApp();
  return (
    <div className="image-failed">
      <span className="flex-cc gap1 muted">
        <Icon icon=":ui/warn" size={16} />
        {text("paragraph.image/upload-failed", "Upload failed")}
      </span>
      {!isReadOnly && (
        <>
          {paragraph["source-url"] && (
            <>
              <button
                type="button"
                className="i pointer"
                onClick={() => dispatch(event(":image/retry-upload", { "paragraph-id": id }))}
              >
                {text("paragraph.image/retry", "Click here to try again")}
              </button>
              <span className="i muted tc">
                {text(
                  "paragraph.image/retry-hint",
                  "If this continues to happen, try saving the image and click the button below",
                )}
              </span>
            </>
          )}
          <ImageUpload
            className="primary medium pointer"
            onUpload={(file) => dispatch(uploadEvent(orderPath, id, file, true))}
          >
            {text("paragraph.image/choose", "Click here to choose an image")}
          </ImageUpload>
          <div className="image-menu">
            <RemoveButton {...props} />
          </div>
        </>
      )}
    </div>
  );
}

function VideoButton({ orderPath, paragraph: { id, content } }: Props) {
  const { text } = useApp();
  const container = useQuery(":paragraph-raw", String(orderPath[2] ?? ""));
  const makesVideos = useQuery(":ai/makes?", "videos?");
  const isOffered = useQuery(":feature-enabled?", ":video-gen");
  const isRunning = useQuery(":ai.video-gen/generating?", id);
  if (!makesVideos || !isOffered || container?.kind !== ":document/note") return null;
  const isBlank = !content?.t.trim();
  return (
    <IconButton
      keepFocus
      size={16}
      icon=":phosphor/video-camera"
      tooltip={
        isBlank
          ? text("ai.video-gen/requires-description", "Add a description to generate a video")
          : text("ai.video-gen/generate", "Generate video")
      }
      disabled={isBlank || isRunning}
      loading={isRunning}
      onClick={event(":ai.video-gen/request", { "paragraph-id": id, "note-id": container.id })}
    />
  );
}

/** The picture of an image paragraph; its description follows as the paragraph's text. */
export function ImageParagraph(props: Props) {
  const { paragraph, isReadOnly } = props;
  const { id, "image-id": imageId, "template-id": templateId, "dims-px": pixels } = paragraph;
  const { text } = useApp();
  const editedId = useQuery(":edited-script-id");
  const bible = useQuery(":drafts/bible");
  const scriptId = lookup(bible?.document?.paragraphs, id) ? bible?.["script-id"] : editedId;
  const isSelected = useQuery(":selected?", id);
  const preview = useQuery(":paragraph/edit-info", id)?.["preview-url"];
  if (!preview && !imageId) return <MissingPicture {...props} />;
  const height = lines(paragraph["dims-printed"]?.lines ?? 1);
  const aspectRatio = pixels?.join(" / ");
  const owner = templateId ? `templates/${templateId}` : `scripts/${scriptId}`;
  const url = preview ?? (imageId && uploadUrl(`/${owner}/${imageId}`));
  return (
    <div
      className={classes("paragraph-image", isSelected && "is-selected", preview && "is-preview")}
      style={pixels ? { width: `min(100%, ${height} * ${pixels[0] / pixels[1]})`, aspectRatio } : { height }}
    >
      {url && <img src={url} alt={paragraph.content?.t ?? ""} draggable={false} />}
      {preview && <LoadingDots />}
      <div className="image-menu">
        {url && (
          <IconButton
            icon=":phosphor/arrows-out"
            {...toolOf(text("paragraph.image/view", "View full image"))}
            onClick={event(":open-link", { url, target: "_blank" })}
          />
        )}
        {!isReadOnly && imageId && <VideoButton {...props} />}
        {!isReadOnly && <RemoveButton {...props} />}
      </div>
    </div>
  );
}
