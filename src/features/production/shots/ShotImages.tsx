import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { uploadUrl } from "@client/ui/asset-url";
import { IconButton } from "@client/ui/buttons/IconButton";
import { Icon } from "@client/ui/icons/Icon";
import { ImageUpload } from "@client/ui/inputs/ImageUpload";
import { classes } from "@client/ui/styles/colors";
import { shotMainImage } from "@model/production/shots";
import type { Shot, ShotImage } from "@model/production/types";
import { useImageDrop } from "../parts/use-image-drop";

export const ShotPicture = ({ image, isLazy }: { readonly image: ShotImage; readonly isLazy?: boolean }) => (
  <img
    className="shot-image"
    alt=""
    draggable={false}
    loading={isLazy ? "lazy" : undefined}
    src={uploadUrl(
      `/scripts/${encodeURIComponent(image["script-id"])}/${encodeURIComponent(image["image-id"])}`,
    )}
  />
);

function Tile({ shot, image }: { readonly shot: Shot; readonly image: ShotImage }) {
  const { text } = useApp();
  const isMain = shotMainImage(shot) === image;
  const star = isMain ? { color: ":primary", variant: "fill" } : {};
  const own = { "shot-id": shot.id };
  return (
    <div className="shot-tile">
      <ShotPicture image={image} />
      {isMain && (
        <span className="shot-tile-star">
          <Icon icon=":phosphor/star" size={14} {...star} />
        </span>
      )}
      {useQuery(":write-access?") && (
        <span className="shot-tile-tools on-hover">
          <IconButton
            icon=":phosphor/star"
            size={14}
            small
            {...star}
            tooltip={text("shot-list/main-image", "Make main image")}
            onClick={event(":shot-list-mode/set-shot-fields", {
              ...own,
              fields: { "main-image-id": image["image-id"] },
            })}
          />
          <IconButton
            icon=":phosphor/trash"
            size={14}
            small
            tooltip={text("shot-list/remove-image", "Remove image")}
            onClick={event(":shot-list-mode/remove-shot-image", { ...own, "image-id": image["image-id"] })}
          />
        </span>
      )}
    </div>
  );
}

export function ShotImages({ shot }: { readonly shot: Shot }) {
  const { dispatch, text } = useApp();
  const mayWrite = Boolean(useQuery(":write-access?"));
  const upload = (file: File) =>
    dispatch(event(":shot-list-mode/upload-shot-image", { "shot-id": shot.id, file }));
  const { isOver, handlers } = useImageDrop(mayWrite, upload);
  const images = shot.images ?? [];
  const label = text("shot-list/upload-image", "Upload image");
  const icon = <Icon icon=":phosphor/upload-simple" size={16} color=":muted" />;
  return (
    <section className="is-wide">
      <div className="production-row">
        <h3>{text("images", "Images")}</h3>
        {mayWrite && images.length > 0 && (
          <ImageUpload tooltip={label} aria-label={label} onUpload={upload}>
            {icon}
          </ImageUpload>
        )}
      </div>
      <div
        className={classes("shot-images", isOver && "is-file-over")}
        data-hint={text("shot-list/drop", "Drop to upload")}
        {...handlers}
      >
        {images.map((image) => (
          <Tile key={image["image-id"]} shot={shot} image={image} />
        ))}
        {images.length === 0 && mayWrite && (
          <ImageUpload noDrop className="picture-zone" onUpload={upload}>
            {icon}
            {label}
          </ImageUpload>
        )}
        {images.length === 0 && !mayWrite && (
          <p className="picture-zone">{text("shot-list/no-image-yet", "No image yet")}</p>
        )}
      </div>
    </section>
  );
}
