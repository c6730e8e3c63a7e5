/*
 * Puts a control for marking changes and stepping through them at the end of the editor bar. The
 * topic decides whether the draft or the snapshot variant is shown, and both feed the same Bar
 * with a count, an index and events. Bar keeps no state of its own: clicks go out as events, and
 * the new numbers come back through the queries of the variants. Narrow windows get the snapshot
 * variant in a separate bar with a way back.
 */
import { type AppEvent, event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { keepCaret } from "@client/core/window/leaving";
import { placeOverEditor, placeView } from "@client/shell/places";
import { IconButton } from "@client/ui/buttons/IconButton";
import { Icon } from "@client/ui/icons/Icon";
import { Switch } from "@client/ui/inputs/Switch";
import { MenuButton } from "@client/ui/overlays/MenuButton";
import { classes } from "@client/ui/styles/colors";
import type { DraftId } from "@model/document/paragraph";
import type { ReactNode } from "react";
import { type OfSnapshot, topicSnapshot } from "../records";
import { snapshotName } from "../texts";
import { ChangeMarksMenu } from "../tracking/ChangeMarksMenu";
import { CHANGES_MENU } from "./navigation";
import { cancelChanges, SnapshotChangesMenu } from "./SnapshotChangesMenu";

type BarProps = {
  readonly menu: ReactNode;
  readonly isOn: boolean;
  readonly isDisabled?: boolean;
  /**
   * Dispatched one after the other in this order.
   */
  readonly toggle: readonly AppEvent[];
  readonly count: number;
  /**
   * Comes straight from a setting, so Bar checks that it is a number before using it.
   */
  readonly index: unknown;
  readonly step: (isBack: boolean) => AppEvent;
  /** Before the pointer steps. */
  readonly refresh?: AppEvent;
};

/** The counter takes the menu's place while the pointer or the focus is on the arrows. */
function Bar({ menu, isOn, isDisabled, toggle, count, index, step, refresh }: BarProps) {
  const { dispatch, text } = useApp();
  // Turns a zero-based index into a position for people. Index 2 of 5 shows as 3, a fraction such
  // as 1.5 is rounded down first and shows as 2, and anything but a number shows as 0. The minimum
  // keeps an outdated index within the count: index 7 with three changes shows as 3.
  const position = Math.min(count, typeof index === "number" ? Math.floor(index) + 1 : 0);
  const arrow = (isBack: boolean, label: string) => (
    <button
      type="button"
      aria-label={label}
      // The caret stays in the text.
      onMouseDown={keepCaret}
      onClick={() => dispatch(step(isBack))}
    >
      <Icon icon={isBack ? ":caret/up-bold" : ":caret/down-bold"} size={10} noColor />
    </button>
  );
  return (
    <div id="drafts--track-btn" className="changes-bar">
      <div className="changes-bar-marks">
        <div id="drafts--track-changes-btn">
          {menu}
          <output className="changes-counter">
            {count > 0
              ? text("changes/position", "%1 of %2", [position, count])
              : text("changes/none", "No changes")}
          </output>
        </div>
        <span id="drafts--track-toggle" className="flex">
          <Switch
            on={isOn}
            disabled={isDisabled}
            keepFocus
            aria-label={text("changes/mark", "Mark changes")}
            onClick={() => {
              // The order matters for snapshots, where the first event sets the option and the
              // second applies it.
              for (const each of toggle) dispatch(each);
            }}
          />
        </span>
      </div>
      {isOn && (
        <div className="changes-bar-arrows" onPointerEnter={refresh && (() => dispatch(refresh))}>
          {arrow(true, text("changes/previous", "Previous change"))}
          {arrow(false, text("changes/next", "Next change"))}
        </div>
      )}
    </div>
  );
}

function DraftBar({ id }: { readonly id: DraftId }) {
  const { text } = useApp();
  // There are three cases. Without a value nothing is being marked, and the switch starts
  // tracking. With ":hide" the switch looks off, yet a click toggles the marks instead of starting
  // again. With any other value it is on.
  const { changeMarks } = useQuery(":page/surface");
  const start = event(":drafts/start-tracking", { "from-fork?": true, "describe-snapshot?": true });
  // The write-access query stands to the left of `&&` so that this hook runs on every render. A
  // reader without write access can still use the switch once marks exist.
  return (
    <Bar
      menu={
        <ChangeMarksMenu
          draftId={id}
          flag=":drafts/changes-dropdown"
          label={text("changes", "Changes")}
          side="right"
        />
      }
      isOn={Boolean(changeMarks && changeMarks !== ":hide")}
      // Marking starts and ends for everybody, but whether one sees the marks is one's own affair.
      isDisabled={!useQuery(":write-access?") && !changeMarks}
      toggle={[changeMarks ? event(":change-marks/toggle") : start]}
      count={useQuery(":drafts/hunks")?.length ?? 0}
      index={useQuery(":ui/setting-value", ":hunk-index")}
      step={(isBack) => event(":drafts/step-hunk", { "prev?": isBack })}
      refresh={event(":drafts/reload-hunks")}
    />
  );
}

function SnapshotBar({ of }: { readonly of: OfSnapshot }) {
  const { text } = useApp();
  // Any topic kind other than ":snapshots" counts as on here, as the bar is rendered only for
  // topics that yield a snapshot.
  const isOn = useQuery(":topic")?.[0] !== ":snapshots";
  const snapshot = useQuery(":snapshots/record", of["draft-id"], of["snapshot-id"]);
  // Shared by the switch and the menu, where it is the shadowEvent; escape sends cancelChanges
  // instead.
  const apply = event(":snapshots/apply-changes-menu");
  const menu = (
    <MenuButton
      label={text("changes", "Changes")}
      icon=":caret/down"
      size={10}
      className={classes("changes-button", isOn && "is-on")}
      popoverFlag={CHANGES_MENU}
      shadowEvent={apply}
      escapeEvent={cancelChanges}
      autoFlip
      preventOverflow
      rawElement={<SnapshotChangesMenu snapshot={snapshot} />}
    />
  );
  // Holds the opposite of the present state: ":none" when changes are shown, otherwise
  // ":since-version".
  const choice = { option: ":snapshots/changes-menu-key", value: isOn ? ":none" : ":since-version" } as const;
  // Until a comparison with hunks is there the count is 0, and the counter reads "No changes".
  return (
    <Bar
      menu={menu}
      isOn={isOn}
      toggle={[event(":snapshots/set-changes-menu-option", choice), apply]}
      count={useQuery(":snapshots/comparison")?.hunks?.length ?? 0}
      index={useQuery(":ui/setting-value", ":snapshots/diff-idx")}
      step={(isBack) => event(":snapshots/next-hunk", { "prev?": isBack })}
    />
  );
}

function ChangesBar() {
  const topic = useQuery(":topic");
  const of = topicSnapshot(topic);
  // Drafts are told by the topic itself. For the rest the bar appears only if a snapshot can be
  // taken from the topic.
  if (topic?.[0] === ":drafts") return <DraftBar id={topic[1]} />;
  return of ? <SnapshotBar of={of} /> : null;
}

/** A narrow window has no toolbar to say that this is not the draft. */
function NarrowSnapshotBar() {
  const { text } = useApp();
  const of = topicSnapshot(useQuery(":topic"));
  // A hook cannot be skipped, so the query runs with empty ids when the topic has no snapshot; the
  // next line then returns before the result is used.
  const snapshot = useQuery(":snapshots/record", of?.["draft-id"] ?? "", of?.["snapshot-id"] ?? "");
  // The query comes first in the condition on purpose: behind `!of` it would be skipped on some
  // renders, and the order of hooks would change.
  if (!useQuery(":window/narrow?") || !of) return null;
  return (
    <div className="narrow-snapshot-bar">
      <IconButton
        icon=":arrow/left"
        size={20}
        aria-label={text("snapshots/back", "Back to current version")}
        onClick={event(":snapshots/back-to-draft")}
      />
      <span className="truncate flex-g1 f7 medium">{snapshot && snapshotName(snapshot)}</span>
      <SnapshotBar of={of} />
    </div>
  );
}

placeView("editor-bar-end", ChangesBar);
placeOverEditor(NarrowSnapshotBar);
