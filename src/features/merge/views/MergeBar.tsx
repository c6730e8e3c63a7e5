import { event } from "@client/core/loop/events";
import { displayTitle } from "@client/core/records/script-records";
import { useApp, useQuery } from "@client/core/views/view";
import { useOpenScript } from "@client/shell/use-open-script";
import { LinkButton, PrimaryButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { IconButton } from "@client/ui/buttons/IconButton";
import { useEscape } from "@client/ui/overlays/escape";
import { MenuButton } from "@client/ui/overlays/MenuButton";
import { useOpen } from "@client/ui/overlays/open-flag";
import { Popover } from "@client/ui/overlays/Popover";
import { useRef } from "react";
import { Confirmation } from "./Confirmation";
import { useCopyName } from "./Subdocs";
import { useSplit } from "./use-split";

/** In a narrow window the list of changes lies over the text. */
export const PANEL_OPEN = ":merge/panel-open?";

const menuLook = { icon: ":caret/down", size: 12, labelClass: "semibold" } as const;

function ViewMenus() {
  const { dispatch, text } = useApp();
  const { id = "", "subdoc-id": subdocId } = useQuery(":merge") ?? {};
  const isSplit = useSplit();
  const { "holds-two?": holdsTwo } = useQuery(":page/layout") ?? {};
  const isOfPrompts = useQuery(":edited-draft")?.info?.["ai.edits/mode"];
  const { changeMarks, foldsDeletions } = useQuery(":page/surface");
  const [combined, split] = [text("merge/combined", "Combined"), text("merge/side-by-side", "Side by Side")];
  const byType = text("merge/by-type", "By Type");
  const byAuthor = isOfPrompts ? text("merge/by-prompt", "By Prompt") : text("merge/by-author", "By Author");
  const colouring = (v: string) => event(":settings/set", { p: [":merge", id, ":change-colouring"], v });
  return (
    <>
      {text("merge/view-drafts", "View drafts:")}
      {holdsTwo && (
        <MenuButton
          {...menuLook}
          label={isSplit ? split : combined}
          disabled={Boolean(subdocId)}
          items={[
            { label: combined, "on-click": event(":merge/set-mode", { mode: ":combined" }) },
            { label: split, "on-click": event(":merge/set-mode", { mode: ":split" }) },
          ]}
        />
      )}
      <MenuButton
        {...menuLook}
        label={
          (changeMarks === ":by-writer" ? byAuthor : byType) +
          (foldsDeletions ? "" : text("merge/inline-deletions", ", inline deletions"))
        }
        items={[
          { label: byType, "on-click": colouring(":by-type") },
          { label: byAuthor, "on-click": colouring(":by-author") },
          { label: ":separator" },
          {
            label: text("merge/show-deletions", "Show deletions inline"),
            "active?": !foldsDeletions,
            toggle: () => dispatch(event(":merge/toggle-inline-deletions")),
          },
        ]}
      />
    </>
  );
}

const closeConfirmation = event(":merge/close-confirm");

function Actions() {
  const { dispatch, text } = useApp();
  const merge = useQuery(":merge");
  const review = useQuery(":merge/review");
  const button = useRef<HTMLButtonElement>(null);
  const isConfirming = Boolean(merge?.["confirm?"]);
  useEscape(isConfirming, () => dispatch(closeConfirmation));
  return (
    <div className="flex-c justify-end gap2 minw-0">
      {merge?.state === ":done" && !merge["may-merge?"] && (
        <span className="merge-reason">{text("merge/needs-both", "You can't edit both drafts.")}</span>
      )}
      <SecondaryButton onClick={event(":merge/exit")}>{text("cancel", "Cancel")}</SecondaryButton>
      <PrimaryButton
        ref={button}
        loading={merge?.state === ":exec"}
        // While it asks, it closes the question, and whoever has pressed it by key is still there.
        disabled={![":done", ":preparing"].includes(merge?.state ?? "") || !merge?.["may-merge?"]}
        onClick={isConfirming ? closeConfirmation : event(":merge/start-execute")}
      >
        {text("merge/into-main", "Merge into Main")}
      </PrimaryButton>
      {/* Without a shadow, since the decisions that it asks for are made beside it. */}
      <Popover
        open={isConfirming}
        anchor={button}
        anchorCorner="bottom right"
        popoverCorner="top right"
        offset={[0, -8]}
      >
        {review && <Confirmation review={review} />}
      </Popover>
    </div>
  );
}

export function MergeBar({
  isPreview,
  isNarrow,
}: {
  readonly isPreview: boolean;
  readonly isNarrow: boolean;
}) {
  const { text } = useApp();
  const [script, name] = [useOpenScript(), useCopyName()];
  const isPanelOpen = useOpen(PANEL_OPEN);
  const mayReadScript = useQuery(":script-access?");
  return (
    <div className="merge-bar">
      {isNarrow ? (
        <IconButton
          icon=":phosphor/list"
          active={isPanelOpen}
          aria-expanded={isPanelOpen}
          aria-label={text("changes", "Changes")}
          onClick={event(":ui/toggle", { flag: PANEL_OPEN })}
        />
      ) : (
        <h1>
          {text("merge", "Merge")} <b className="truncate">{name}</b> {text("merge/into", "into")}{" "}
          <b className="truncate">{script && displayTitle(script, text)}</b>
        </h1>
      )}
      <div className="merge-views">
        {isPreview ? (
          <LinkButton onClick={event(":merge/toggle-preview", { "close?": true })}>
            {text("merge/close-preview", "Close Preview")}
          </LinkButton>
        ) : (
          mayReadScript && !isNarrow && <ViewMenus />
        )}
      </div>
      <Actions />
    </div>
  );
}
