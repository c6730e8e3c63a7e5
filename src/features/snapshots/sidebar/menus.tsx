/*
 * Builds the menus for snapshots and for making a branch copy. The hooks return lists of entries,
 * in which false stands for one that isn't offered, and an entry without a click for one that is
 * shown but does nothing now. They draw on the user's rights, the topic on the screen and the
 * drafts' records, and the clicks lead to events or to other topics. The components at the end
 * wrap such lists in a menu, which sends an event to switch off its toolbar flag.
 */
import { event } from "@client/core/loop/events";
import { topic } from "@client/core/routes/topics";
import type { Text } from "@client/core/views/translation";
import { useMay } from "@client/core/views/use-may";
import { useApp, useQuery } from "@client/core/views/view";
import { menuEntry } from "@client/shell/menu-entries";
import { placeView } from "@client/shell/places";
import { useOpenScript } from "@client/shell/use-open-script";
import { Menu } from "@client/ui/overlays/Menu";
import { type MenuItem, type MenuItems, menuEntries } from "@client/ui/overlays/menu-item";
import { colorLabel } from "@client/ui/styles/colors";
import { roleAllows } from "@model/sharing/rights";
import "@features/ai/edits";
import { lookup } from "@model/data";
import type { DraftId } from "@model/document/paragraph";
import { isNamed, type Snapshot } from "@model/snapshots/snapshots";
import { type OfSnapshot, topicSnapshot } from "../records";
import { saveSnapshotInfo } from "../taking/revision-config";
import { dateTimeText } from "../texts";

const separator = { label: ":separator" };

/**
 * The record has its own id under `id`; the events want it as "snapshot-id" beside the draft's.
 */
const ofSnapshot = ({ id, "draft-id": draftId }: Snapshot): OfSnapshot => ({
  "snapshot-id": id,
  "draft-id": draftId,
});

const comparingWithCurrent = ({ id, "draft-id": draftId }: Snapshot) =>
  event(":snapshots/compare-with-current", { "base-snapshot-id": id, "draft-id": draftId });

const editing = (snapshot: Snapshot) =>
  event(":snapshots/open-revision-config", { ...ofSnapshot(snapshot), intent: ":editing" });

function comparedName(text: Text, snapshot: Snapshot): string {
  // The description goes first, then the revision's color, and the time remains for a snapshot
  // that has neither.
  const { description, "revision-color": color, "taken-at": time } = snapshot;
  if (description) return `"${description}"`;
  return color ? colorLabel(text, color) : ` ${dateTimeText(time)}`;
}

/** Also from the draft itself, so that a writer finds the way back without knowing of comparisons. */
function useResetEntry(snapshot: Snapshot): MenuItem | false {
  // Three conditions must hold: the feature is on, the role allows a reset and the draft hasn't
  // been merged. The queries all run before they are combined, since a hook may not be skipped
  // because of another's answer.
  const { text } = useApp();
  const isOffered = Boolean(useQuery(":feature-enabled?", ":revert-mode-all"));
  const mayReset = roleAllows(useQuery(":drafts/my-role"), ":revert-mode/reset");
  const isMerged = lookup(useQuery(":draft-infos/all"), snapshot["draft-id"])?.["merged-at"];
  return (
    isOffered &&
    mayReset &&
    !isMerged && {
      label: text("snapshots/reset-to", "Reset to this Snapshot"),
      "on-click": event(":snapshots/prepare-reset", ofSnapshot(snapshot)),
    }
  );
}

/** Of a row of the full history, and of the snapshot on the screen. */
export function useSnapshotMenu(snapshot: Snapshot): MenuItems {
  const { navigate, text } = useApp();
  const shownTopic = useQuery(":topic");
  const mayWrite = roleAllows(useQuery(":drafts/my-role"), ":snapshots/update-info");
  const { id, "draft-id": draftId } = snapshot;
  const open = useQuery(":snapshots/record", draftId, topicSnapshot(shownTopic)?.["snapshot-id"] ?? "");
  // Neither the snapshot itself nor one that is shown as a revision is offered for comparison.
  const other = open && open.id !== id && shownTopic?.[0] !== ":revisions" && open;
  // Comparing two puts the one with the higher change first: with the open one at 9 and this one
  // at 4 the topic starts with the open one's id, at 4 and 9 with this one's. The reset entry
  // comes from a hook, so its call must stay unconditional.
  return [
    { label: text("view", "View"), "on-click": navigate(topic(":snapshots", id, draftId)) },
    mayWrite && {
      label: isNamed(snapshot)
        ? text("snapshots/edit", "Edit name or revision color")
        : text("snapshots/name", "Turn into snapshot"),
      "on-click": editing(snapshot),
    },
    Boolean(snapshot["revision-color"]) && {
      label: text("snapshots/show-revision", "Show revision"),
      "on-click": navigate(topic(":revisions", id, draftId)),
    },
    separator,
    {
      label: text("snapshots/compare-current", "Compare to current version"),
      "on-click": comparingWithCurrent(snapshot),
    },
    other && {
      label: text("snapshots/compare-with", "Compare with %1", [comparedName(text, other)]),
      // The newer one is on the page then, and gives it its name.
      "on-click": navigate(
        other["change-id"] > snapshot["change-id"]
          ? topic(":snapshots/compare", other.id, draftId, id)
          : topic(":snapshots/compare", id, draftId, other.id),
      ),
    },
    useResetEntry(snapshot),
  ];
}

/** Of a row in a draft's card. */
export function useCardSnapshotMenu(snapshot: Snapshot): MenuItems {
  const { onEvent, text } = useApp();
  const [kind, openId] = useQuery(":topic") ?? [];
  const of = ofSnapshot(snapshot);
  const mayWrite = roleAllows(useQuery(":drafts/my-role"), ":snapshots/update-info");
  const isOfMain = useOpenScript()?.["master-id"] === of["draft-id"];
  // The base is kept with the draft, not with the snapshot, so at most one snapshot of a draft can
  // be it.
  const isBase = lookup(useQuery(":draft-infos/all"), of["draft-id"])?.["tracking-base-id"] === snapshot.id;
  // Removal empties the description and both revision fields; it doesn't delete the snapshot.
  const removal = event(":ui.prompt/open", {
    message: text("snapshots/confirm-removal", "Confirm removal?"),
    info: text("snapshots/removal-info", "This will turn into an autosave, accessible in the history tab"),
    then: saveSnapshotInfo({ ...of, description: null, "revision-color": null, "revision-id": null }),
  });
  // One event serves both ways: with a snapshot's id it sets the base, and with the draft's alone
  // it stops the marking.
  const marking = isBase
    ? {
        label: text("snapshots/marking-since", "Currently marking changes since this snapshot"),
        "label-color": ":primary" as const,
        description: text("snapshots/stop-marking", "Click to stop marking changes for everyone"),
        "on-click": event(":drafts/set-tracking-base", { "draft-id": of["draft-id"] }),
      }
    : {
        label: text("snapshots/mark-since", "Mark changes since this snapshot"),
        "on-click": event(":drafts/set-tracking-base", of),
      };
  // Entries that lead to the page one is on already lose their click but stay in the menu.
  const isOpenAs = (own: string) => kind === own && openId === snapshot.id;
  // Copying to a new branch is listed for whoever may write, but can be clicked for snapshots of
  // the main draft alone.
  return [
    {
      label: text("view", "View"),
      ...(!isOpenAs(":snapshots") && { "on-click": onEvent(event(":snapshots/open-version", of)) }),
    },
    mayWrite && {
      label: text("snapshots/edit", "Edit name or revision color"),
      "on-click": editing(snapshot),
    },
    mayWrite && {
      label: text("snapshots/remove-name", "Remove name and revision color"),
      "on-click": removal,
    },
    mayWrite && {
      label: text("snapshots/copy-to-branch", "Copy to new Branch Copy"),
      ...(isOfMain && { "on-click": event(":snapshots/copy-to-branch", of) }),
    },
    separator,
    mayWrite && marking,
    {
      label: text("snapshots/compare-current", "Compare to current version"),
      ...(!isOpenAs(":snapshots/compare-current") && { "on-click": comparingWithCurrent(snapshot) }),
    },
    useResetEntry(snapshot),
  ];
}

export function useBranchCopyMenu(draftId: DraftId): MenuItems {
  const { dispatch, text } = useApp();
  const isMain = useQuery(":edited-draft")?.master;
  // Goes by the draft that is being edited, not by the `draftId` that was passed in.
  const hasAssistant = Boolean(useQuery(":ai/enabled?") && isMain);
  const isDocument = useQuery(":plumetta?");
  const isLive = useQuery(":ai.edits/live-btn-state");
  // Lacking this right doesn't hide the private copy; it just leaves out the line about inviting
  // later.
  const mayInvite = useMay(":invitations/create", { "draft-id": draftId });
  // Shared by starting and finishing the live edits. The two entries exclude each other, as
  // `isLive` decides which is offered.
  const live = { mode: ":ai.edits.mode/live" } as const;
  // The last entry has a click handler of its own to read the shift key: held down, it sends
  // "open-merge?" as true with the same event.
  return [
    menuEntry(
      text("drafts/private-copy", "Private Copy for Me"),
      ":phosphor/lock-simple",
      event(":drafts/private-copy", { "draft-id": draftId }),
      {
        description: mayInvite && text("drafts/private-copy-info", "You can invite collaborators later"),
      },
    ),
    menuEntry(
      text("drafts/shared-copy", "Share Copy With Collaborators"),
      ":ui/users",
      event(":snapshots/start-working-copy", { topic: topic(":drafts", draftId), "draft-id": draftId }),
    ),
    hasAssistant &&
      isDocument &&
      menuEntry(
        text("ai-edits", "AI Edits"),
        ":ui/magic_wand",
        event(":ai.edits/open", { mode: ":ai.edits.mode/branch" }),
      ),
    hasAssistant &&
      !isLive &&
      menuEntry(text("drafts/ai-edits-live", "AI Edits – Live"), ":page/bolt", event(":ai.edits/open", live)),
    hasAssistant &&
      Boolean(isLive) &&
      menuEntry(
        text("ai-edits/finish", "Finish Live Edits"),
        ":page/bolt",
        event(":ai.edits/start-fork", live),
        {
          "on-click": ({ shiftKey }) =>
            dispatch(event(":ai.edits/start-fork", { ...live, "open-merge?": shiftKey })),
        },
      ),
  ];
}

/** For the toolbar's place "new-branch-menu". */
export function BranchCopyMenu() {
  const { text } = useApp();
  const title = { label: text("drafts/new-copy", "New Branch Copy"), "header?": true };
  // The hook has to be called even if no draft is being edited, hence the fallback for the id.
  const items = menuEntries(useBranchCopyMenu(useQuery(":edited-draft/id") ?? ""));
  return (
    <Menu
      items={[title, ...items]}
      shadowEvent={event(":ui/toggle-off", { flag: ":toolbar/new-branch-menu" })}
    />
  );
}

/**
 * A component of its own because its hook needs a snapshot and may not be called under a
 * condition; the caller draws it once the record is there.
 */
const ShownMenu = ({ snapshot }: { readonly snapshot: Snapshot }) => (
  <Menu
    items={useSnapshotMenu(snapshot)}
    shadowEvent={event(":ui/toggle-off", { flag: ":toolbar/snapshot-menu" })}
  />
);

function ViewedSnapshotMenu() {
  const of = topicSnapshot(useQuery(":topic"));
  const snapshot = useQuery(":snapshots/record", of?.["draft-id"] ?? "", of?.["snapshot-id"] ?? "");
  return snapshot ? <ShownMenu snapshot={snapshot} /> : null;
}

placeView("snapshot-menu", ViewedSnapshotMenu);
