import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { StaticText } from "@client/richtext/StaticText";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { IconButton } from "@client/ui/buttons/IconButton";
import { ImageThumbnail } from "@client/ui/displays/ImageThumbnail";
import { Icon } from "@client/ui/icons/Icon";
import { ImageUpload } from "@client/ui/inputs/ImageUpload";
import { useOpen } from "@client/ui/overlays/open-flag";
import { classes } from "@client/ui/styles/colors";
import { fieldValue } from "@model/document/paragraph-text";
import type { ParagraphId } from "@model/document/rich-text";
import { markedParagraphIds, taggingSceneGroups } from "@model/production/breakdown";
import { enabledImageIds, taggedRanges } from "@model/production/taggings";
import { type Tagging, taggingsOrder } from "@model/production/types";
import { useTaggingPictures } from "../breakdown/TaggingInspector";
import { RecordField } from "../parts/RecordField";
import { SceneListItem } from "../parts/SceneNavigator";
import { shadeOf, useTag } from "../tags/TagLabel";

type OfTagging = { readonly tagging: Tagging };

export const imagesFlag = (id: ParagraphId | undefined) => [":breakdown-taggings/images-open?", id];

function Pictures({ tagging }: OfTagging) {
  const { text } = useApp();
  const { upload, isAccepting, isUploading } = useTaggingPictures(tagging.id);
  const mayWrite = useQuery(":write-access?");
  const ids = enabledImageIds(tagging);
  return (
    <div className="tagging-pictures" aria-busy={isUploading}>
      {ids.map((id) => (
        <ImageThumbnail
          key={id}
          paragraphId={tagging.id}
          imageId={id}
          wrapperClass="flex-n"
          className="tagging-picture"
        />
      ))}
      {mayWrite && (
        <ImageUpload noDrop className="picture-zone" disabled={!isAccepting} onUpload={upload}>
          {isUploading
            ? text("breakdown/uploading", "Uploading image…")
            : text("breakdown/drop-images", "Drop images here to upload")}
        </ImageUpload>
      )}
      {!mayWrite && ids.length === 0 && (
        <p className="picture-zone">{text("breakdown/no-images", "No images yet")}</p>
      )}
    </div>
  );
}

function ParagraphRow({
  tagging,
  id,
  isOnly,
}: OfTagging & { readonly id: ParagraphId; readonly isOnly: boolean }) {
  const { dispatch, text } = useApp();
  const paragraph = useQuery(":paragraph-raw", id);
  const choices = useQuery(":breakdown-taggings/state");
  const mayWrite = useQuery(":write-access?");
  if (!paragraph) return null;
  const fields = new Set(
    taggedRanges(paragraph).flatMap((range) => (range["tagging-id"] === tagging.id ? [range.field] : [])),
  );
  const own = { "tagging-id": tagging.id };
  const right = (label: string) => ({ label, placement: ":left" }) as const;
  return (
    <li className={classes("marked-paragraph", choices?.["last-paragraph-id"] === id && "is-focused")}>
      <button
        type="button"
        aria-pressed={Boolean(choices?.["selected-paragraph-ids"]?.includes(id))}
        onClick={(click) =>
          dispatch(
            event(":breakdown-taggings/select-paragraph", {
              "paragraph-id": id,
              "shift?": click.shiftKey,
              "mod?": click.metaKey || click.ctrlKey,
            }),
          )
        }
      >
        {[...fields].map((field) => (
          <StaticText key={field} content={fieldValue(paragraph, field)} />
        ))}
      </button>
      <span className="on-hover production-row">
        <IconButton
          icon=":phosphor/split-vertical"
          size={16}
          small
          disabled={isOnly || !mayWrite}
          tooltip={right(text("breakdown/split-tagging", "Split tagging"))}
          onClick={event(":breakdown-taggings/split-tagging", { ...own, "split-pids": [id] })}
        />
        <IconButton
          icon=":phosphor/trash"
          size={16}
          small
          disabled={!mayWrite}
          tooltip={right(text("breakdown/remove", "Remove tagging"))}
          onClick={event(":breakdown-taggings/remove-tagging", { ...own, "paragraph-id": id })}
        />
      </span>
    </li>
  );
}

function Scenes({ tagging }: OfTagging) {
  const { dispatch, text } = useApp();
  const flag = [":breakdown-taggings/scenes-collapsed?", tagging.id];
  const isOpen = !useOpen(flag);
  const breakdown = useQuery(":breakdown-mode/analysis");
  const groups = taggingSceneGroups(breakdown, tagging.id);
  const isOnly = markedParagraphIds(breakdown, tagging.id).length === 1;
  const hasSelection = Boolean(useQuery(":breakdown-taggings/state")?.["selected-paragraph-ids"]?.length);
  const mayWrite = useQuery(":write-access?");
  const tag = useTag(tagging["tag-id"]);
  return (
    <section className="tagging-scenes">
      <style>{`.tagging-scenes .highlight-${CSS.escape(tagging.id)}{--tagging-wash:${shadeOf(tag?.["disabled?"] ? undefined : tag?.color, 20)}}`}</style>
      <div className="production-row">
        <button
          type="button"
          className="tag-head"
          aria-expanded={isOpen}
          onClick={() => dispatch(event(":ui/toggle", { flag }))}
        >
          <Icon icon={isOpen ? ":chevron/down" : ":caret/right"} size={12} color=":muted" />
          {text("scenes", "Scenes")}
          {groups.length > 0 && <span className="production-count">{groups.length}</span>}
        </button>
        <SecondaryButton
          small
          disabled={!mayWrite || !hasSelection || isOnly}
          onClick={event(":breakdown-taggings/split-tagging", { "tagging-id": tagging.id })}
        >
          {text("split", "Split")}
        </SecondaryButton>
      </div>
      {isOpen && groups.length === 0 && (
        <p className="production-empty">{text("breakdown/no-scenes", "No scenes")}</p>
      )}
      {isOpen &&
        groups.map((group) => (
          <div key={group["scene-id"]} className="scene-group">
            <SceneListItem id={group["scene-id"]} hasStatus />
            <ul>
              {group["paragraph-ids"].map((id) => (
                <ParagraphRow key={id} tagging={tagging} id={id} isOnly={isOnly} />
              ))}
            </ul>
          </div>
        ))}
    </section>
  );
}

export function TaggingDetail({ tagging }: OfTagging) {
  const { text } = useApp();
  const flag = imagesFlag(tagging.id);
  const showsPictures = useOpen(flag);
  const count = enabledImageIds(tagging).length;
  return (
    <div className="tagging-detail">
      <section className="tagging-about">
        <div className="production-row">
          <IconButton
            icon=":phosphor/image"
            size={16}
            small
            active={showsPictures}
            caption={count > 0 ? String(count) : undefined}
            tooltip={text("images", "Images")}
            onClick={event(":ui/toggle", { flag })}
          />
          <RecordField
            id={tagging.id}
            orderPath={taggingsOrder}
            field=":description"
            isMultiline
            placeholder={text("breakdown/description-placeholder", "Description…")}
          />
        </div>
        {showsPictures && <Pictures tagging={tagging} />}
      </section>
      <Scenes tagging={tagging} />
    </div>
  );
}
