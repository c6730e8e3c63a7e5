import { event } from "@client/core/loop/events";
import type { CustomTag } from "@client/core/records/script-records";
import { useMay } from "@client/core/views/use-may";
import { useApp } from "@client/core/views/view";
import { useOpenScript } from "@client/shell/use-open-script";
import { Autocompleter } from "@client/ui/inputs/Autocompleter";
import { useInstanceId } from "@client/ui/instance";
import type { PromptRequest } from "@client/ui/interface-state";
import { MenuButton } from "@client/ui/overlays/MenuButton";
import { useClose } from "@client/ui/overlays/open-flag";
import { ColorPicker } from "@client/ui/pickers/ColorPicker";
import type { Color } from "@client/ui/styles/colors";
import { themeColor } from "@client/ui/styles/colors";
import type { CommentRecord } from "@model/comments/records";
import { keepToItself } from "../thread/parts";
import { useScriptTags } from "./TagChips";

const nameKey = ":comments/tag-name";

/** Colour, name and deletion of one tag. */
function TagMenu({ tag, dismiss }: { readonly tag: CustomTag; readonly dismiss: () => void }) {
  const { dispatch, text } = useApp();
  const ofTag = { "tag-id": tag.id };
  const asking = (request: PromptRequest) => () => {
    dismiss();
    dispatch(event(":ui.prompt/open", request));
  };
  const rename = asking({
    message: text("comments/rename-tag-title", "Rename tag"),
    "value-key": nameKey,
    "default-value": tag.label,
    input: { placeholder: tag.label },
    then: event(":comments/update-tag", { ...ofTag, "ui-input-key": nameKey }),
    "closed-by": ":comments/update-tag",
  });
  const removeTag = asking({
    message: text("sidebar.comments/delete-tag-confirmation", "Delete tag?"),
    info: text("comments/lose-tag", "All comments lose it. This cannot be undone"),
    "info-kind": ":warn",
    then: event(":comments/delete-tag", ofTag),
  });
  const recolor = (color?: Color) =>
    color && dispatch(event(":comments/update-tag", { ...ofTag, changes: { color: themeColor(color) } }));
  return (
    // biome-ignore lint/a11y: it only keeps its clicks from choosing the row
    <span className="flex-c gap1" onClick={keepToItself}>
      {tag.color && <ColorPicker color={tag.color} noneButton={false} onChange={recolor} />}
      <MenuButton
        aria-label={text("comments/tag-menu", "Change tag")}
        autoFlip
        items={[
          { label: text("rename-tag", "Rename tag"), icon: ":ui/edit", "on-click": rename },
          { label: text("comments/delete-tag-item", "Delete"), icon: ":ui/trash", "on-click": removeTag },
        ]}
      />
    </span>
  );
}

function TagList({ comment, close }: { readonly comment: CommentRecord; readonly close: () => void }) {
  const { dispatch, text } = useApp();
  const mayChangeTags = useMay(":comments/update-tag", { "draft-id": useOpenScript()?.["master-id"] });
  const choices = useScriptTags().map((tag) => ({
    ...tag,
    "side-buttons": () => mayChangeTags && <TagMenu tag={tag} dismiss={close} />,
  }));
  return (
    <Autocompleter
      choices={choices}
      itemPath=":label"
      pluralNoun={text("comments/tags-noun", "tags")}
      activeIds={comment["tag-ids"]}
      createNew
      createNoun={text("comments/tag-noun", "tag")}
      onSelect={({ id }) =>
        dispatch(event(":comments/toggle-tag", { "comment-id": comment.id, "tag-id": id }))
      }
      onCreate={(label) => dispatch(event(":comments/create-tag", { label, "toggle-comment": comment.id }))}
      onDismiss={close}
    />
  );
}

export function CommentTagSelect({ comment }: { readonly comment: CommentRecord }) {
  const { text } = useApp();
  const flag = [":comments/tag-select", useInstanceId()];
  const close = useClose(flag);
  return (
    <MenuButton
      icon=":ui/hash"
      aria-label={text("comments/tags", "Tags")}
      popoverFlag={flag}
      autoFlip
      rawElement={<TagList comment={comment} close={close} />}
    />
  );
}
