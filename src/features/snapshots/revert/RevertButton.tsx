/*
 * Puts an undo button in the left margin beside the first paragraph of each hunk while revert mode
 * is on. The first click marks the hunk as the one to confirm, the second reverts it. That mark
 * lies in the shared comparison state, so a single hunk at a time can be waiting for its answer.
 */
import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { closeOnEscape } from "@client/core/window/escape";
import { type AtParagraph, placeOnPage } from "@client/page/places";
import { Icon } from "@client/ui/icons/Icon";
import { classes } from "@client/ui/styles/colors";
import { lookup } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";

function HunkButton({ id }: { readonly id: ParagraphId }) {
  const { dispatch, text } = useApp();
  const comparison = useQuery(":snapshots/comparison");
  // Hunks are keyed by their first paragraph, so every other paragraph finds nothing here and gets
  // no button.
  const ids = lookup(comparison?.["hunk-by-first-pid"], id)?.["paragraph-ids"];
  if (!ids) return null;
  const isConfirming = comparison?.["confirming-id"] === id;
  const flash = event(":paragraphs/flash-class", {
    "paragraph-ids": ids,
    class: ["bg-ui-off"],
    "delay-ms": 1500,
  });
  // While confirming, the label is dropped so that the visible question becomes the button's
  // accessible name.
  return (
    <button
      type="button"
      aria-label={isConfirming ? undefined : text("revert-mode/revert", "Revert change")}
      className={classes(
        "revert-button",
        isConfirming && "is-confirming",
        comparison?.["current-hunk-id"] === id && "is-active",
      )}
      onPointerEnter={() => !isConfirming && dispatch(flash)}
      onClick={(click) => {
        // Keeps the click from also reaching handlers of the elements around the button.
        click.stopPropagation();
        dispatch(
          isConfirming
            ? event(":revert-mode/revert!", { "paragraph-ids": ids })
            : event(":revert-mode/confirm-revert", { "paragraph-id": id }),
        );
      }}
    >
      <Icon icon=":arrow/undo" size={18} noColor />
      {isConfirming && <span className="fade-in">{text("revert-mode/sure", "Sure?")}</span>}
    </button>
  );
}

/**
 * The outer check keeps paragraphs from querying the comparison while revert mode is off.
 */
const RevertButton = ({ id }: AtParagraph) => (useQuery(":revert-mode?") ? <HunkButton id={id} /> : null);

placeOnPage("left-margin", RevertButton);
closeOnEscape("revert", event(":revert-mode/confirm-revert", { "close?": true }));
