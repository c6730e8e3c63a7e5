import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { IconButton } from "@client/ui/buttons/IconButton";
import { getIn } from "@model/data";

/** One picture, large. A click beside it meets the modal's shadow. */
export function ImagePreview() {
  const { text } = useApp();
  const src = getIn(useQuery(":main-modal")?.info, [":src"]);
  if (typeof src !== "string") return null;
  return (
    <div className="image-preview">
      <img id="ui-prompt-title" src={src} alt={text("images/preview", "Image preview")} draggable={false} />
      <IconButton
        icon=":ui/close"
        size={16}
        aria-label={text("close", "Close")}
        onClick={event(":main-modal/close", {})}
      />
    </div>
  );
}
