import { useApp } from "@client/core/views/view";
import { Icon } from "@client/ui/icons/Icon";

/** Shows where a picture that is dragged over a paragraph will go in. */
export function ImageDropBox() {
  const { text } = useApp();
  return (
    <div className="image-drop-box">
      <Icon icon=":phosphor/image" size={16} />
      {text("page/drop-image", "Drop an image here")}
    </div>
  );
}
