/*
 * Shows one uploaded picture with two buttons over it, which send the events for making it the
 * main picture and for removing it. The exported component only decides whose picture it is: the
 * edited script's, or that of the script a given draft belongs to. Both ways end in the same inner
 * component, which builds the image address and asks the paragraph whether this picture is its
 * main one. No state is kept here, so the star follows the paragraph's data.
 */
import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { getIn } from "@model/data";
import type { DraftId } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { use } from "react";
import { UploadUrl } from "../asset-url";
import { IconButton } from "../buttons/IconButton";
import { Icon } from "../icons/Icon";
import { classes } from "../styles/colors";

type ThumbnailProps = {
  /** The card. */
  readonly paragraphId: ParagraphId;
  readonly imageId: string;
  /** Where the card is, when not in the edited draft. */
  readonly draftId?: DraftId | undefined;
  readonly wrapperClass?: string | undefined;
  readonly className?: string | undefined;
};

/** One picture of a character's card, which can be made its main one or removed. */
export function ImageThumbnail(props: ThumbnailProps) {
  const editedScriptId = useQuery(":edited-script-id");
  // The lookup of a draft's script is a hook, which may not be called in one branch only, so it
  // has a component of its own.
  if (props.draftId) return <OfDraft {...props} draftId={props.draftId} />;
  return <Thumbnail {...props} scriptId={editedScriptId} />;
}

function OfDraft(props: ThumbnailProps & { readonly draftId: DraftId }) {
  const scriptId = getIn(useQuery(":draft-infos", props.draftId), [":script-id"]);
  // Anything but a string counts as no script: the picture is then left out, while its buttons
  // stay.
  return <Thumbnail {...props} scriptId={typeof scriptId === "string" ? scriptId : undefined} />;
}

function Thumbnail(props: ThumbnailProps & { readonly scriptId: string | undefined }) {
  const { imageId, paragraphId, scriptId } = props;
  const { text } = useApp();
  const uploadUrl = use(UploadUrl);
  // A paragraph without an `image-id` marks none of its pictures, although ElementAvatar falls
  // back to the first one then.
  const isMain = getIn(useQuery(":paragraph-raw", paragraphId), [":image-id"]) === imageId;
  const star = isMain ? { color: ":primary", variant: "fill" } : {};
  return (
    <div className={classes("image-thumbnail relative", props.wrapperClass ?? "w-100")}>
      {isMain && (
        <span className="absolute top-0 right-0 ma1 flex-cc w1p5 h1p5 br2 bg-page">
          <Icon icon=":phosphor/star" size={16} {...star} />
        </span>
      )}
      <div className="tools absolute top-0 right-0 ma1 flex bg-page small-shadow br2 fade-100">
        <IconButton
          icon=":phosphor/star"
          size={16}
          small
          {...star}
          tooltip={text("cards/main-picture", "Use as main picture")}
          onClick={event(":cards/set-character-pic", { "paragraph-id": paragraphId, "image-id": imageId })}
        />
        <IconButton
          icon=":phosphor/trash"
          size={16}
          small
          tooltip={text("cards/remove-picture", "Remove picture")}
          onClick={event(":cards/remove-character-pic", { "card-id": paragraphId, "image-id": imageId })}
        />
      </div>
      {scriptId && (
        <img
          src={uploadUrl(`/scripts/${scriptId}/${imageId}`)}
          alt=""
          draggable={false}
          className={props.className ?? "w-100"}
        />
      )}
    </div>
  );
}
