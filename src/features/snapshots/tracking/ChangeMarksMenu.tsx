/*
 * Renders the button and menu through which a draft's change marks are started, displayed
 * differently or turned off. The candidate snapshots are worked out once and feed both the list of
 * possible bases and the revision colours. While no mode is set, the menu offers a start from the
 * current version or from one of those bases; once there is one, it offers display modes, toggles
 * and, in an editable draft, a change of base. State is read through queries and changed only by
 * dispatching events, so the menu holds none of its own.
 */
import { event } from "@client/core/loop/events";
import { dayText } from "@client/core/views/time-text";
import { useApp, useQuery } from "@client/core/views/view";
import type { ChangeMarkMode } from "@client/page/queries";
import { LinkButton } from "@client/ui/buttons/buttons";
import { MenuButton } from "@client/ui/overlays/MenuButton";
import type { MenuItem, MenuItems } from "@client/ui/overlays/menu-item";
import type { Flag } from "@client/ui/overlays/open-flag";
import { classes, colorLabel } from "@client/ui/styles/colors";
import { getIn } from "@model/data";
import type { DraftId } from "@model/document/paragraph";
import { isNamed, type Snapshot } from "@model/snapshots/snapshots";

const separator = { label: ":separator" };

/** The snapshots that changes can be marked against. */
function useCandidates(draftId: DraftId): readonly Snapshot[] {
  const forkedFrom = useQuery(":edited-draft")?.["forked-from"];
  const all = useQuery(":snapshots/list", draftId);
  // The snapshot the draft was forked from stays in even if it is unnamed or last. Others need a
  // name and must not be the last in the list: of fork, named A, unnamed, named B, the fork and A
  // remain.
  return all.filter(
    (snapshot) => snapshot["change-id"] === forkedFrom || (isNamed(snapshot) && snapshot !== all.at(-1)),
  );
}

function useCandidateItems(draftId: DraftId, candidates: readonly Snapshot[]): readonly MenuItem[] {
  const { text } = useApp();
  const baseId = useQuery(":edited-draft")?.["tracking-base-id"];
  return candidates.map((snapshot): MenuItem => {
    const color = snapshot["revision-color"];
    // The flag is true only while the draft has no base, that is, when this choice starts the
    // marking rather than moving it.
    const choice = { "draft-id": draftId, "snapshot-id": snapshot.id, "describe-snapshot?": !baseId };
    // The label falls back from description to revision colour, then to the beginning of the
    // branch. The current base is ticked and sends a no-op, so choosing it doesn't set the same
    // base again.
    return {
      key: snapshot.id,
      label:
        snapshot.description ??
        (color ? colorLabel(text, color) : text("change-marks/fork", "Beginning of Branch")),
      description: dayText(snapshot["taken-at"]),
      ...(snapshot.id === baseId
        ? {
            icon: ":ui/check",
            "label-color": ":primary",
            "label-class": "semibold",
            "on-click": event(":no-op"),
          }
        : { "on-click": event(":drafts/set-tracking-base", choice) }),
    };
  });
}

function useModeItems(candidates: readonly Snapshot[], flag: Flag): readonly MenuItem[] {
  const { text } = useApp();
  const mode = useQuery(":page/surface").changeMarks;
  const draft = useQuery(":edited-draft");
  const mayWrite = useQuery(":write-access?");
  // Snapshots without a colour drop out and the order is turned round: blue, none, green gives
  // green, blue. An empty result means there are no revisions to tell apart.
  const colors = candidates.flatMap((snapshot) => snapshot["revision-color"] ?? []).toReversed();
  const choice = (own: ChangeMarkMode, label: string, description: MenuItem["description"]): MenuItem => ({
    label,
    description,
    "select?": true,
    "active?": mode === own,
    "on-click": event(":change-marks/set-mode", { mode: own }),
  });
  // The first placeholder takes the earlier colours, the second the current revision: its own
  // label if it has one, else its colour, with blue as the last resort.
  const revisions = text(
    "change-marks/by-revision-info",
    "Use different colors based on which revision it was made at. Previous revisions: %1. Current revision: %2.",
    [
      colors.map((color) => colorLabel(text, color)).join(", ") || text("change-marks/no-revisions", "none"),
      draft?.["next-label"] ?? colorLabel(text, draft?.["next-color"] ?? "blue"),
    ],
  );
  // Closes the menu before revision tracking starts. Without write access this is false, which
  // leaves the description empty.
  const start = mayWrite && (
    <LinkButton
      fontSize="f8"
      align=":left"
      onClick={[event(":ui/toggle-off", { flag }), event(":drafts/start-revision-tracking")]}
    >
      {text("change-marks/start-revisions", "Start Revision Tracking")}
    </LinkButton>
  );
  // With no revision colours, the choice by revision is disabled and its description gives way to
  // the start button.
  return [
    choice(
      ":hide",
      text("change-marks/hide", "Hide marks for me"),
      text(
        "change-marks/hide-info",
        "It will keep marking changes for others, but hide the change marks for you",
      ),
    ),
    choice(
      ":by-writer",
      text("change-marks/by-writer", "By writer"),
      text("change-marks/by-writer-info", "Use different colors based on who made the changes"),
    ),
    {
      ...choice(
        ":by-revision",
        text("change-marks/by-revision", "By revision"),
        colors.length > 0 ? revisions : start,
      ),
      "disabled?": colors.length === 0,
    },
    choice(
      ":by-blue",
      text("change-marks/simple", "Simple"),
      text("change-marks/simple-info", "Mark changes in blue"),
    ),
  ];
}

function useTrackingItems(draftId: DraftId, candidates: readonly Snapshot[], flag: Flag): MenuItems {
  const { dispatch, text } = useApp();
  const modes = useModeItems(candidates, flag);
  const bases = useCandidateItems(draftId, candidates);
  const { changeMarks, isDocument, isEditable } = useQuery(":page/surface");
  const display = getIn(useQuery(":settings"), [":drafts", draftId]);
  const isHidden = changeMarks === ":hide";
  // Conditions that fail leave false in the list in place of an item. The two toggles have
  // opposite defaults: stars show unless hidden by a setting, deletions only once switched on.
  // Turning marks off sends the event for setting a base without a snapshot id.
  return [
    ...modes,
    !isDocument && {
      label: text("change-marks/stars", "Show stars"),
      "active?": !getIn(display, [":hide-stars?"]),
      "disabled?": isHidden,
      toggle: () => dispatch(event(":change-marks/toggle-stars")),
    },
    separator,
    {
      label: text("change-marks/deletions", "Show deletions"),
      "beta?": true,
      "active?": Boolean(getIn(display, [":live-deletes?"])),
      "disabled?": isHidden,
      toggle: () => dispatch(event(":change-marks/toggle-deletions")),
    },
    isEditable && separator,
    isEditable && {
      label: text("change-marks/change-base", "Change base snapshot"),
      ...(bases.length > 0 && {
        popover: { items: bases, "menu-opts": { fuzzySearch: true, compact: true } },
      }),
    },
    isEditable && {
      label: text("change-marks/turn-off", "Turn it off for everyone"),
      description: text("change-marks/turn-off-info", "Marks that were made by hand go, too"),
      "on-click": event(":drafts/set-tracking-base", { "draft-id": draftId }),
    },
  ];
}

function useStateLabel(): string {
  const { text } = useApp();
  const { changeMarks } = useQuery(":page/surface");
  switch (changeMarks) {
    // No mode at all means the draft isn't marked, unlike the hidden mode, where marks are merely
    // not displayed to this user.
    case undefined:
      return text("change-marks/off", "Change marks off");
    case ":hide":
      return text("change-marks/hidden", "Change marks hidden");
    case ":by-revision":
      return text("change-marks/marking-by-revision", "Marking changes by revision");
    case ":by-blue":
      return text("change-marks/marking-in-blue", "Marking changes in blue");
    // Marking by writer has no case of its own and lands here.
    default:
      return text("change-marks/marking-by-writer", "Marking changes by writer");
  }
}

type Props = {
  readonly draftId: DraftId;
  /**
   * Shared by the button's popover and the link inside the menu that closes it.
   */
  readonly flag: Flag;
  /** Without one the button says how changes are marked. */
  readonly label?: string;
  readonly side: "left" | "right";
};

/** Whether and how the open draft marks its changes. */
export function ChangeMarksMenu({ draftId, flag, label, side }: Props) {
  const { text } = useApp();
  const { changeMarks, isEditable } = useQuery(":page/surface");
  const candidates = useCandidates(draftId);
  // Both lists are built on each render, though one is shown, because hooks must not be called
  // conditionally.
  const trackingItems = useTrackingItems(draftId, candidates, flag);
  const bases = useCandidateItems(draftId, candidates);
  const stateLabel = useStateLabel();
  // Beside other bases this entry reads as one more starting point, the current version; alone it
  // is simply the command to start.
  const start = {
    "on-click": event(":drafts/start-tracking"),
    ...(bases.length > 0
      ? {
          label: text("change-marks/current", "Current version"),
          description: text("change-marks/from-here", "Start marking from here"),
        }
      : { label: text("snapshots/start-marking-changes", "Start marking changes") }),
  };
  // Someone who can't edit may still open the menu while marks are on, to choose a display mode,
  // but has nothing to start when they are off. The search field appears only with bases to pick
  // from.
  return (
    <MenuButton
      label={label ?? stateLabel}
      icon=":caret/down"
      size={10}
      className={classes("changes-button", changeMarks && changeMarks !== ":hide" && "is-on")}
      disabled={!changeMarks && !isEditable}
      popoverFlag={flag}
      anchorCorner={`bottom ${side}`}
      menuCorner={`top ${side}`}
      menuClass="change-marks-menu"
      maxWidth={288}
      compact={!changeMarks}
      fuzzySearch={!changeMarks && bases.length > 0}
      searchPlaceholder={text("change-marks/since", "Marking changes since...")}
      items={changeMarks ? trackingItems : [start, ...bases]}
    />
  );
}
