import { type AppEvent, event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { imageTypes } from "@client/editing/paragraphs/images";
import type { Action } from "@client/ui/buttons/action";
import { IconButton } from "@client/ui/buttons/IconButton";
import { MenuButton } from "@client/ui/overlays/MenuButton";

import type { ParagraphId } from "@model/document/rich-text";
import { asTagging, enabledImageIds } from "@model/production/taggings";
import { type ProductionTag, type Tagging, taggingsOrder } from "@model/production/types";
import { RecordField } from "../parts/RecordField";
import { useImageDrop } from "../parts/use-image-drop";
import { Dot, tagMenuItems, useTag, useVisibleTags } from "../tags/TagLabel";

type ActionsProps = {
  readonly tagging: Tagging;
  readonly tags: readonly ProductionTag[];
  readonly merge: Action<unknown>;
  readonly remove: AppEvent;
};

export function TaggingActions({ tagging, tags, merge, remove }: ActionsProps) {
  const { text } = useApp();
  const categories = tagMenuItems(tags, tagging["tag-id"], (id) =>
    event(":breakdown-mode/set-tag-id", { "tagging-ids": [tagging.id], "tag-id": id }),
  );
  return (
    <MenuButton
      size={16}
      small
      disabled={!useQuery(":write-access?")}
      tooltip={text("breakdown/actions", "Tagging Actions")}
      items={[
        {
          label: text("breakdown/change-category", "Change category"),
          icon: ":phosphor/tag",
          "disabled?": categories.length === 0,
          popover: { items: categories },
        },
        {
          label: text("breakdown/merge-into", "Merge into another tagging"),
          icon: ":phosphor/unite",
          "on-click": merge,
        },
        {
          label: text("rename", "Rename"),
          icon: ":ui/edit",
          "on-click": event(":breakdown-mode/start-rename-tagging", { "tagging-id": tagging.id }),
        },
        { label: text("breakdown/remove", "Remove tagging"), icon: ":phosphor/trash", "on-click": remove },
      ]}
    />
  );
}

/** Pictures are dropped on a tagging as on a character's card. */
export function useTaggingPictures(id: ParagraphId | undefined, onUpload?: () => void) {
  const { dispatch } = useApp();
  const isUploading = Boolean(useQuery(":paragraph/edit-info", id ?? "")?.["uploading-image?"]);
  const isAccepting = Boolean(useQuery(":write-access?") && id && !isUploading);
  const upload = (file: File) => {
    dispatch(event(":cards/upload-character-pic", { "paragraph-id": id!, file }));
    if (imageTypes.has(file.type)) onUpload?.();
  };
  return { ...useImageDrop(isAccepting, upload), upload, isAccepting, isUploading };
}

export function TaggingInspector({ id }: { readonly id: ParagraphId }) {
  const { dispatch, text } = useApp();
  const tagging = asTagging(useQuery(":paragraph-raw", id));
  const tag = useTag(tagging?.["tag-id"]);
  const tags = useVisibleTags();
  const uploading = event(":notifications/flash", {
    message: text("breakdown/uploading", "Uploading image…"),
    "disappear-after": 2000,
  });
  const { isOver, isUploading, handlers } = useTaggingPictures(id, () => dispatch(uploading));
  if (!tagging) return null;
  const count = enabledImageIds(tagging).length;
  return (
    <section
      className="tagging-inspector"
      aria-label={text("breakdown/inspector", "Tagging Inspector")}
      {...handlers}
    >
      <header className="production-row">
        {tag && <Dot color={tag.color} />}
        <RecordField
          id={id}
          orderPath={taggingsOrder}
          field=":content"
          className="is-title"
          placeholder={text("breakdown/edit-title", "Edit tagging title…")}
        />
        <IconButton
          icon=":phosphor/image"
          size={16}
          small
          active={isOver || isUploading}
          loading={isUploading}
          caption={count > 0 && !isUploading ? String(count) : undefined}
          tooltip={{ label: text("breakdown/open-images", "Open images"), placement: ":bottom" }}
          onClick={event(":main-modal/open", {
            component: ":card-images",
            info: { "paragraph-id": id },
            "shadow?": true,
          })}
        />
        <TaggingActions
          tagging={tagging}
          tags={tags}
          merge={event(":breakdown-mode/open-merge-tagging-modal", { "from-ids": [id] })}
          remove={event(":breakdown-mode/remove-tagging", { "tagging-id": id, "from-scene?": true })}
        />
        <IconButton
          icon=":ui/close"
          size={16}
          small
          tooltip={text("breakdown/close-inspector", "Close Tagging Inspector")}
          onClick={event(":breakdown-mode/inspect-tagging", { "tagging-id": null })}
        />
      </header>
      <div className="inspector-body">
        <h3>{text("description", "Description")}</h3>
        <RecordField
          id={id}
          orderPath={taggingsOrder}
          field=":description"
          isMultiline
          placeholder={text("breakdown/add-description", "Add a description…")}
        />
      </div>
    </section>
  );
}
