import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { useWorkplace } from "@client/core/window/workplace";
import { IconButton } from "@client/ui/buttons/IconButton";
import { LoadingDots } from "@client/ui/displays/Dots";
import { EmptyState } from "@client/ui/displays/EmptyState";
import { ImageThumbnail } from "@client/ui/displays/ImageThumbnail";
import { ImageUpload } from "@client/ui/inputs/ImageUpload";
import { keepDrag, staysInside } from "@client/ui/lists/drags";
import { classes } from "@client/ui/styles/colors";
import { NoteCardPreview } from "@features/outline/cards/NoteCardPreview";
import { pictureIds } from "@features/outline/cards/picture-events";
import { getIn, lookup } from "@model/data";
import type { DraftId, Paragraph } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { type DragEvent, useState } from "react";

/** What the modal is opened with. */
type CardImagesInfo = {
  readonly "paragraph-id": ParagraphId;
  /** The draft of the season outline, when the card is one of that. */
  readonly "bible-id"?: DraftId | null;
};

const MOST_COLUMNS = 5;

function GenerateButton({ cardId }: { readonly cardId: ParagraphId }) {
  const { text } = useApp();
  const isRunning = useQuery(":ai.image-gen/loading?");
  return (
    <IconButton
      icon=":phosphor/sparkle"
      size={16}
      caption={isRunning ? text("images/generating", "Generating...") : text("images/generate", "Generate")}
      color={isRunning ? ":primary" : undefined}
      loading={isRunning}
      onClick={event(":ai.image-gen/for-card", { "card-id": cardId })}
    />
  );
}

type GalleryProps = {
  readonly card: Paragraph;
  readonly bibleId: DraftId | undefined;
  readonly isWritable: boolean;
};

function Gallery({ card, bibleId, isWritable }: GalleryProps) {
  const { dispatch, text } = useApp();
  const upload = (file: File) =>
    dispatch(event(":cards/upload-character-pic", { "paragraph-id": card.id, file }));
  const ids = pictureIds(card);
  const columns = Math.min(ids.length + 1, MOST_COLUMNS);
  const chooser = isWritable && (
    <ImageUpload className="card-images-chooser" onUpload={upload}>
      {text("board/drop-images", "Drop images here to upload")}
    </ImageUpload>
  );
  if (ids.length === 0) {
    return (
      <div className="card-images-gallery is-empty">
        <EmptyState icon=":cards/image" title={text("board/empty-images", "No images yet")} />
        {chooser}
      </div>
    );
  }
  return (
    <div
      className={classes("card-images-gallery", !isWritable && "is-readonly")}
      style={{ gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))` }}
    >
      {ids.map((id) => (
        <ImageThumbnail key={id} paragraphId={card.id} imageId={id} draftId={bibleId} />
      ))}
      {chooser}
    </div>
  );
}

function CardImages({ info }: { readonly info: CardImagesInfo }) {
  const { dispatch, text } = useApp();
  const id = info["paragraph-id"];
  const bibleId = info["bible-id"] ?? undefined;
  const card = useQuery(":cards/known", id);
  const isWritable = Boolean(useQuery(":write-access?")) && !bibleId;
  const isUploading = lookup(useQuery(":outline/edit-infos"), id)?.["uploading-image?"];
  const wantsImages = getIn(useQuery(":settings"), [":image-generation?"]);
  const makesPictures = useQuery(":ai/makes?", "pictures?");
  const mayGenerate = isWritable && Boolean(wantsImages && makesPictures);
  const [isOver, setIsOver] = useState(false);
  // No drag goes on to the window, which would put its file into the script.
  const hover = (drag: DragEvent) => {
    keepDrag(drag);
    setIsOver(isWritable && drag.dataTransfer.types.includes("Files"));
  };
  const drop = (drag: DragEvent) => {
    keepDrag(drag);
    setIsOver(false);
    if (!isWritable) return;
    for (const file of drag.dataTransfer.files)
      dispatch(event(":cards/upload-character-pic", { "paragraph-id": id, file }));
  };
  const name = (card?.kind === ":production/tagging" ? card.content : card?.title)?.t ?? "";
  const title = text("board/images-for", "Images for %1", [name]);
  useWorkplace(title, `images/${id}`);
  return (
    <div
      id="card-images"
      className={classes("dialog-card", isOver && "is-over")}
      onDragEnterCapture={hover}
      onDragOverCapture={hover}
      onDragLeaveCapture={(drag) => staysInside(drag) || setIsOver(false)}
      onDropCapture={drop}
    >
      <header className="flex-c gap2">
        <h2 id="ui-prompt-title" className="dialog-title is-bold truncate mr-auto">
          {title}
        </h2>
        {isUploading && <LoadingDots color=":primary" />}
        {mayGenerate && <GenerateButton cardId={id} />}
        <IconButton
          icon=":ui/close"
          size={16}
          aria-label={text("close", "Close")}
          onClick={event(":main-modal/close", {})}
        />
      </header>
      {mayGenerate && (
        <div className="card-images-card">
          <NoteCardPreview id={id} area=":image-modal" />
        </div>
      )}
      {card && <Gallery card={card} bibleId={bibleId} isWritable={isWritable} />}
    </div>
  );
}

export function CardImagesModal() {
  // Safe: whoever opens this modal gives it such an info.
  const info = useQuery(":main-modal")?.info as CardImagesInfo | undefined;
  return info && <CardImages info={info} />;
}
