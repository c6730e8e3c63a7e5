import { event } from "@client/core/loop/events";
import { displayTitle } from "@client/core/records/script-records";
import { useApp, useQuery } from "@client/core/views/view";
import { FormattingToolbar } from "@client/editing/toolbar/FormattingToolbar";
import { TextFormatBubble } from "@client/editing/toolbar/TextFormatBubble";
import { SelectionKeys } from "@client/selection/SelectionKeys";
import { Placed } from "@client/shell/places";
import { useOpenScript } from "@client/shell/use-open-script";
import { PrimaryButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { LoadingDots } from "@client/ui/displays/Dots";
import { DialogButtons } from "@client/ui/overlays/DialogButtons";
import { Modal } from "@client/ui/overlays/Modal";
import { useOpen } from "@client/ui/overlays/open-flag";
import { classes } from "@client/ui/styles/colors";
import { useEffect, useRef } from "react";
import type { MergeState } from "../flow/state";
import { MergeBar, PANEL_OPEN } from "./MergeBar";
import { Sheet } from "./Sheet";
import { SidePanel } from "./SidePanel";
import { useCopyName } from "./Subdocs";
import { useSplit } from "./use-split";

function BackToBranch({ notice }: { readonly notice: NonNullable<MergeState["notice"]> }) {
  const { text } = useApp();
  return (
    <Modal open role="alertdialog" aria-labelledby="merge-notice">
      {/* The card takes the focus, not its button, which the next typed space would press. */}
      <div
        ref={(card) => card?.setAttribute("autofocus", "")}
        tabIndex={-1}
        className="dialog-card interruption"
      >
        <h2 id="merge-notice" className="dialog-title is-bold red-70">
          {notice.message}
        </h2>
        <p>{notice.info}</p>
        <DialogButtons>
          <PrimaryButton onClick={event(":merge/exit")}>
            {text("back-to-draft-btn", "Back to branch")}
          </PrimaryButton>
          {notice["retry?"] && (
            <SecondaryButton onClick={event(":merge/start", {})}>
              {text("try-again", "Try again")}
            </SecondaryButton>
          )}
        </DialogButtons>
      </div>
    </Modal>
  );
}

function TextTools() {
  const hasCaret = Boolean(useQuery(":tfm")?.["paragraph-id"]);
  return (
    <>
      <TextFormatBubble />
      <SelectionKeys />
      {hasCaret && (
        <div className="bottom-drawer">
          <FormattingToolbar />
        </div>
      )}
    </>
  );
}

export function MergeWorkspace() {
  const { "subdoc-id": subdocId = null, preview, notice } = useQuery(":merge") ?? {};
  const review = useQuery(":merge/review");
  const isNarrow = Boolean(useQuery(":window/narrow?"));
  const isPanelOpen = useOpen(PANEL_OPEN);
  const isPreview = Boolean(preview?.["active?"]);
  const isSplit = useSplit() && !isPreview;
  const isBoard = subdocId === ":board";
  const hasSheet = !isBoard || (!isPreview && review?.comparison.subdocs.has(":board"));
  const { text } = useApp();
  const [script, copy] = [useOpenScript(), useCopyName()];
  const into = script && `${text("merge/into", "into")} ${displayTitle(script, text)}`;
  const workspace = useRef<HTMLElement>(null);
  // The button that led here is gone. By ear, the view's name tells where one is now.
  useEffect(() => {
    if (document.activeElement === document.body) workspace.current?.focus({ preventScroll: true });
  }, []);
  return (
    <section
      ref={workspace}
      tabIndex={-1}
      aria-label={[text("merge", "Merge"), copy, into].filter(Boolean).join(" ")}
      className={classes("editor-main merge-workspace", isNarrow && "is-narrow")}
    >
      <MergeBar isPreview={isPreview} isNarrow={isNarrow} />
      <div className="merge-body">
        {(!isNarrow || isPanelOpen) &&
          (review ? <SidePanel review={review} subdocId={subdocId} /> : <div className="merge-panel" />)}
        <div className={classes("merge-content", isBoard && "has-board")}>
          {review && hasSheet && (
            <Sheet review={review} subdocId={subdocId} isSplit={isSplit} isPreview={isPreview} />
          )}
          {review && isBoard && <Placed at="board" />}
          {review && !isPreview && !isNarrow && <TextTools />}
          {!review && !notice && (
            <div className="merge-waiting">
              <LoadingDots />
            </div>
          )}
        </div>
      </div>
      <Placed at="search/panel" />
      {notice && <BackToBranch notice={notice} />}
    </section>
  );
}
