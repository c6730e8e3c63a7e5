import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { uploadUrl } from "@client/ui/asset-url";
import { IconButton } from "@client/ui/buttons/IconButton";
import { LoadingDots } from "@client/ui/displays/Dots";
import { Icon } from "@client/ui/icons/Icon";
import { ImageUpload } from "@client/ui/inputs/ImageUpload";
import { entries } from "@model/data";
import type { OfResource } from "../resources/parts";
import { useMayWrite } from "../views/use-item";
import { Fold } from "./parts";

const flag = ":schedule/resource-images-accordion";

export function ResourceImages({ resource: { id, images } }: OfResource) {
  const { dispatch, text } = useApp();
  const mayWrite = useMayWrite();
  const ownScriptId = useQuery(":edited-script-id");
  const isUploading = useQuery(":paragraph/edit-info", id)?.["uploading-image?"];
  const shown = Array.from(entries(images)).flatMap(([imageId, image]) => {
    const { "enabled?": isEnabled, "script-id": scriptId } =
      typeof image === "boolean" ? { "enabled?": image, "script-id": undefined } : (image ?? {});
    return isEnabled ? { imageId, src: uploadUrl(`/scripts/${scriptId ?? ownScriptId}/${imageId}`) } : [];
  });
  const upload = (file: File) => {
    dispatch(event(":ui/toggle-on", { flag }));
    dispatch(event(":cards/upload-character-pic", { "paragraph-id": id, file }));
  };
  const preview = (src: string) =>
    dispatch(
      event(":main-modal/open", {
        component: ":image-preview",
        info: { src },
        "shadow?": true,
        "shadow-color": "rgba(0,0,0,0.88)",
      }),
    );
  return (
    <Fold
      title={text("schedule/images", "Images (%1)", [shown.length])}
      flag={flag}
      tools={
        mayWrite && (
          <ImageUpload onUpload={upload} disabled={isUploading} className="flex-c gap1 f8 muted pointer">
            <Icon icon=":phosphor/upload-simple" size={14} />
            {text("upload", "Upload")}
          </ImageUpload>
        )
      }
    >
      <ImageUpload
        id={`resource-images-upload-${id}`}
        onUpload={upload}
        disabled={!mayWrite || isUploading}
        className="resource-images"
        dragOverClass="is-over"
      >
        {shown.map(({ imageId, src }) => (
          <span key={imageId}>
            <button type="button" onClick={() => preview(src)}>
              <img src={src} alt={text("images/preview", "Image preview")} draggable={false} />
            </button>
            {mayWrite && (
              <IconButton
                icon=":phosphor/trash"
                size={14}
                small
                background=":page"
                aria-label={text("cards/remove-picture", "Remove picture")}
                onClick={event(":cards/remove-character-pic", { "card-id": id, "image-id": imageId })}
              />
            )}
          </span>
        ))}
        {isUploading && <LoadingDots color=":primary" />}
        {shown.length === 0 && !isUploading && (
          <p>
            {mayWrite
              ? text("schedule/drop-images", "Drop images here to upload")
              : text("schedule/no-images", "No images yet")}
          </p>
        )}
      </ImageUpload>
    </Fold>
  );
}
