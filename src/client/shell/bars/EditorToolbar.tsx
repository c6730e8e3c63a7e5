import { type AppEvent, event } from "@client/core/loop/events";
import { topic } from "@client/core/routes/topics";
import { dayText } from "@client/core/views/time-text";
import { useMay } from "@client/core/views/use-may";
import { useApp, useQuery } from "@client/core/views/view";
import { PrimaryButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { Icon, type IconId } from "@client/ui/icons/Icon";
import { MenuButton, type MenuButtonProps } from "@client/ui/overlays/MenuButton";
import type { MenuItem, MenuItems } from "@client/ui/overlays/menu-item";
import { useOpen } from "@client/ui/overlays/open-flag";
import { Tooltip } from "@client/ui/overlays/Tooltip";
import { classes } from "@client/ui/styles/colors";
import { getIn, lookup } from "@model/data";
import type { DraftId } from "@model/document/paragraph";
import { roleAllows } from "@model/sharing/rights";
import { namedSnapshots, newestFirst, type Snapshot } from "@model/snapshots/snapshots";
import type { ReactNode } from "react";
import { isSnapshotTopic } from "../frame-queries";
import { menuEntry, newWindowIfHeld } from "../menu-entries";
import { type Place, Placed } from "../places";
import { useSidebar } from "../sidebar/Sidebar";
import { type KnownDraft, useDraftsOf, useOpenScript } from "../use-open-script";
import { branchCopies } from "./toolbar-drafts";

const mergeHovered = ":merge/hovered?";

const toMerge = (id: DraftId): AppEvent => event(":merge/preflight", { "draft-id": id });

const placedMenu = (place: Place, label: string): MenuButtonProps => ({
  rawElement: <Placed at={place} />,
  popoverFlag: `:toolbar/${place}`,
  "aria-label": label,
});

/** Until it is known, everyone may. */
const useMayWrite = (): boolean => useQuery(":write-access?") !== false;

type ChipProps = {
  readonly icon: IconId;
  readonly label: ReactNode;
  readonly isCurrent: boolean;
  readonly className?: string | false;
  /** The draft that a click opens, and what the tooltip says of that. */
  readonly leadsTo?: readonly [id: DraftId, tooltip: string] | undefined | false;
  readonly menu?: MenuButtonProps | undefined | false;
};

/** A draft or a snapshot, with its menu behind a caret. */
function Chip({ icon, label, isCurrent, className, leadsTo, menu }: ChipProps) {
  const { navigate } = useApp();
  const face = (
    <>
      <Icon icon={icon} size={16} noColor />
      <span className="truncate">{label}</span>
    </>
  );
  return (
    <div className={classes("draft-chip", isCurrent && "is-current", className)} aria-current={isCurrent}>
      {leadsTo ? (
        <Tooltip label={leadsTo[1]} placement=":bottom">
          <button type="button" className="draft-chip-face" onClick={navigate(topic(":drafts", leadsTo[0]))}>
            {face}
          </button>
        </Tooltip>
      ) : (
        <span className="draft-chip-face">{face}</span>
      )}
      {menu && (
        <MenuButton icon=":caret/down" size={12} anchorCorner="bottom left" menuCorner="top left" {...menu} />
      )}
    </div>
  );
}

const Step = ({ isMerging = false }: { readonly isMerging?: boolean }) => (
  <span className="draft-step">
    <Icon icon={isMerging ? ":arrow/left" : ":caret/right"} size={isMerging ? 18 : 12} />
  </span>
);

function useBranchMenu(copy: KnownDraft | undefined, hasMain: boolean): MenuButtonProps | undefined {
  const { text } = useApp();
  const named = { "draft-id": copy?.id };
  const mayWrite = useMayWrite();
  const mayRename = useMay(":drafts/rename", named);
  const mayPublish = useMay(":drafts/publish", named);
  const mayArchive = useMay(":drafts/toggle-archived", named);
  if (!copy) return undefined;
  const of = { "draft-id": copy.id };
  const rename = event(":ui.prompt/open", {
    message: text("drafts/rename-prompt", 'Rename "%1"', [copy.description?.slice(0, 20)]),
    input: { "value-key": ":drafts/name", "default-value": copy.description ?? "" },
    then: event(":drafts/rename", of),
  });
  const items: MenuItems = [
    mayRename && menuEntry(text("rename", "Rename"), ":phosphor/note-pencil", rename),
    mayWrite &&
      hasMain &&
      !copy["merged-at"] &&
      menuEntry(text("drafts/merge-copy", "Merge Branch Copy"), ":snapshots/merge", toMerge(copy.id)),
    mayPublish &&
      !copy["published?"] &&
      menuEntry(
        text("drafts/unhide", "Show to collaborators"),
        ":phosphor/eye",
        event(":drafts/?publish", of),
      ),
    mayArchive &&
      menuEntry(
        text("drafts/archive-copy", "Archive Branch Copy"),
        ":snapshots/archive",
        event(":drafts/toggle-archived", of),
      ),
  ];
  if (!items.some(Boolean)) return undefined;
  return { items, "aria-label": text("drafts/copy-menu", "Branch copy menu") };
}

function MoreDrafts({ drafts }: { readonly drafts: readonly KnownDraft[] }) {
  const { navigate, text } = useApp();
  const itemOf = (draft: KnownDraft): MenuItem => {
    const { id, description, info, "published?": isPublished, "last-edited-at": editedAt } = draft;
    const isAssistants = Boolean(info?.["ai.edits/mode"]);
    return {
      key: id,
      label: description,
      description: editedAt && dayText(editedAt),
      icon: isAssistants ? ":ui/sparkle" : isPublished ? ":ui/page" : ":phosphor/lock-simple",
      "on-click": navigate(isAssistants ? topic(":merge", id) : topic(":drafts", id)),
    };
  };
  return (
    <MenuButton
      label={text("drafts/more", "%1 more", [drafts.length])}
      icon=":caret/down"
      size={12}
      anchorCorner="bottom left"
      menuCorner="top left"
      maxWidth={256}
      items={drafts.map(itemOf)}
    />
  );
}

/** Where the writer is among the drafts of the script. Until that is known it is the main draft. */
function useWhereabouts() {
  const script = useOpenScript();
  const openId = useQuery(":edited-draft/id");
  const shownTopic = useQuery(":topic");
  const snapshots = useQuery(":snapshots/by-id", openId);
  const drafts = useDraftsOf(script);
  const mainId = script?.["master-id"];
  const isSnapshot = isSnapshotTopic(shownTopic);
  // It may be the main draft.
  const isDraftOnly = script?.["access-level"] === ":draft";
  const isLoading = ![
    useQuery(":page/rendered?"),
    useQuery(":drafts/soft-reload?"),
    useQuery(":drafts/schedule?"),
    useOpen(":outline/board?"),
  ].some(Boolean);
  return {
    ...branchCopies(drafts, mainId, openId),
    isLoading,
    open: drafts.find(({ id }) => id === openId),
    mainId,
    isOnMain: isLoading || !script || openId === mainId,
    isDraftOnly,
    hasMain: !isDraftOnly || drafts.some(({ id }) => id === mainId),
    isBible: Boolean(script?.info?.["bible?"]),
    isSnapshot,
    snapshots,
    viewed: isSnapshot ? lookup(snapshots, String(shownTopic?.[1])) : undefined,
  };
}

type Where = { readonly where: ReturnType<typeof useWhereabouts> };

function Drafts({ where }: Where) {
  const { shown, more, mainId, isOnMain, hasMain, isBible, isSnapshot, viewed } = where;
  const { text } = useApp();
  const isMergeHovered = useOpen(mergeHovered);
  const branchMenu = useBranchMenu(shown, hasMain);
  const mayWrite = useMayWrite();
  const isMainCurrent = isOnMain && !isSnapshot;
  const isCopyCurrent = !isOnMain && !isSnapshot;
  return (
    <>
      {!isBible && (
        <Chip
          icon=":phosphor/file-text"
          label={text("main-draft", "Main Draft")}
          isCurrent={isMainCurrent}
          className={!hasMain && !isMainCurrent ? "is-closed" : isMergeHovered && "is-hovered"}
          leadsTo={
            !isMainCurrent && hasMain && mainId && [mainId, text("drafts/back-to-main", "Back to Main Draft")]
          }
          menu={
            isMainCurrent &&
            mayWrite &&
            placedMenu("new-branch-menu", text("drafts/new-copy", "New Branch Copy"))
          }
        />
      )}
      {!isMainCurrent && <Step isMerging={isMergeHovered} />}
      {shown && !(isOnMain && isSnapshot) && (
        <Chip
          icon=":phosphor/copy-simple"
          label={shown.description}
          isCurrent={isCopyCurrent}
          leadsTo={!isCopyCurrent && [shown.id, text("drafts/open-copy", "Open this Branch Copy")]}
          menu={branchMenu}
        />
      )}
      {more.length > 0 && !isSnapshot && <MoreDrafts drafts={more} />}
      {viewed && !isOnMain && <Step />}
      {viewed && (
        <Chip
          icon=":phosphor/clock-counter-clockwise"
          label={viewed.description || dayText(viewed["taken-at"])}
          isCurrent
          menu={placedMenu("snapshot-menu", text("snapshots/menu", "Snapshot menu"))}
        />
      )}
    </>
  );
}

function MoreTools() {
  const { text } = useApp();
  const mayWrite = useMayWrite();
  const isDocument = useQuery(":plumetta?");
  const items = [
    !isDocument &&
      menuEntry(
        text("format-check", "Format Check"),
        ":phosphor/list-magnifying-glass",
        event(":format-check/enable"),
      ),
    useQuery(":feature-enabled?", ":translation-mode") &&
      mayWrite &&
      menuEntry(
        text("translation-mode", "Translation Mode"),
        ":phosphor/translate",
        event(":translation-mode/toggle", {}),
      ),
    useQuery(":comments/may-comment?") !== false &&
      menuEntry(text("chat/start", "Start a chat"), ":phosphor/chats-circle", event(":chat/open-active")),
  ];
  return (
    <>
      {!isDocument && <Placed at="production-modes" />}
      {items.some(Boolean) && (
        <MenuButton id="nav-bar-more-button-2" aria-label={text("more", "More")} items={items} />
      )}
    </>
  );
}

/** Stands in the way of the assistant's own buttons until it has been pressed once. */
function LearnAboutAi() {
  const { text } = useApp();
  const isWatched = getIn(useQuery(":current-account"), [":settings", ":videos", ":watched", ":ai"]);
  const mayWrite = useQuery(":write-access?");
  const mayAsk = useQuery(":ai/enabled?") && mayWrite;
  const isDocument = useQuery(":plumetta?");
  if (isWatched || !(isDocument || mayAsk)) return null;
  return (
    <SecondaryButton
      small
      transparent
      extraClass="learn-about-ai"
      icon=":phosphor/lightbulb"
      onClick={event(":videos/open", { id: ":ai" })}
    >
      {text("ai/learn", "Learn about AI")}
    </SecondaryButton>
  );
}

function SnapshotsMenu({ where: { open, isDraftOnly, isSnapshot, snapshots, viewed } }: Where) {
  const { dispatch, text } = useApp();
  const mayWrite = useMayWrite();
  if (!open) return <span className="editor-bar-room is-menu" />;
  const named = namedSnapshots(newestFirst(snapshots)).slice(0, 16);
  const title = text("snapshots", "Snapshots");
  const itemOf = (snapshot: Snapshot): MenuItem => ({
    key: snapshot.id,
    label: snapshot.description,
    description: dayText(snapshot["taken-at"]),
    ...(snapshot === viewed && { icon: ":ui/check" }),
    "on-click": (click) =>
      dispatch(
        event(":snapshots/open-version", {
          "snapshot-id": snapshot.id,
          "draft-id": open.id,
          ...newWindowIfHeld(click),
        }),
      ),
  });
  const items = [
    isSnapshot
      ? menuEntry(
          text("snapshots/back", "Back to current version"),
          ":phosphor/fast-forward",
          event(":snapshots/back-to-draft", {}),
        )
      : mayWrite &&
        menuEntry(text("snapshots/add", "Save new Snapshot"), ":ui/plus", event(":snapshots/add")),
    named.length > 0 && { label: title, "header?": true },
    ...named.map(itemOf),
    // It stands in the list of drafts.
    !isDraftOnly &&
      menuEntry(
        text("snapshots/full-history", "Full history"),
        ":caret/right",
        event(":snapshots/show-history"),
      ),
  ];
  if (!items.some(Boolean)) return null;
  return (
    <MenuButton icon=":phosphor/clock-counter-clockwise" aria-label={title} maxWidth={256} items={items} />
  );
}

function MergeButton({ id }: { readonly id: DraftId }) {
  const { dispatch, text } = useApp();
  const isUnchanged = useQuery(":drafts/fork-clean?");
  const isPossible = useQuery(":topic/draft?") && !isUnchanged;
  const leave = event(":ui/toggle-off", { flag: mergeHovered });
  return (
    <span
      className="flex"
      onPointerEnter={() => isPossible && dispatch(event(":ui/toggle-on", { flag: mergeHovered }))}
      onPointerLeave={() => dispatch(leave)}
    >
      <PrimaryButton small disabled={!isPossible} onClick={[toMerge(id), leave]}>
        {text("merge", "Merge")}
      </PrimaryButton>
    </span>
  );
}

/** Beside any version that a writer looks at, whether it is compared with the present text or not. */
function ResetButton({ isMerged }: { readonly isMerged: boolean }) {
  const { text } = useApp();
  const [kind, , draftId] = useQuery(":topic") ?? [];
  const { "snapshot-id": newer, "base-snapshot-id": older } = useQuery(":snapshots/comparison") ?? {};
  const isOffered = useQuery(":feature-enabled?", ":revert-mode-all");
  const mayReset = roleAllows(useQuery(":drafts/my-role"), ":revert-mode/reset") && !isMerged;
  const id = kind === ":snapshots/compare-current" ? older : newer;
  if (!isOffered || !id || !mayReset) return null;
  const ask = event(":snapshots/prepare-reset", { "snapshot-id": id, "draft-id": String(draftId) });
  return (
    <SecondaryButton small onClick={ask}>
      {text("snapshots/reset-to", "Reset to this Snapshot")}
    </SecondaryButton>
  );
}

/** The bar above the page. */
export function EditorToolbar() {
  const { navigate, text } = useApp();
  const where = useWhereabouts();
  const { open, mainId, isLoading, isOnMain, hasMain, isBible, isSnapshot } = where;
  const isBoard = useOpen(":outline/board?");
  const isDocument = useQuery(":plumetta?");
  const hasLeftPin = useSidebar("sidebar")?.isFloating;
  const isAuxOpen = useQuery(":aux-view")?.["open?"];
  const hasRightPin = useSidebar("sidebar-right")?.isFloating && !isAuxOpen;
  const isOnText = !isBoard && !isBible && !isSnapshot;
  return (
    <div
      id="editor-bar"
      role="toolbar"
      aria-label={text("editor-toolbar", "Editor toolbar")}
      className={classes(
        "editor-bar",
        isLoading && "editor-bar-loading",
        hasLeftPin && "has-left-pin",
        hasRightPin && "has-right-pin",
        isSnapshot && "is-read-only",
      )}
    >
      <Drafts where={where} />
      <Placed at="ai-edits" />
      {open?.["archived?"] && mainId && (
        <Tooltip label={text("drafts/back-to-main", "Back to Main Draft")} placement=":bottom">
          <SecondaryButton
            small
            extraClass="ml-auto"
            icon=":snapshots/archive"
            disabled={!hasMain}
            onClick={navigate(topic(":drafts", mainId))}
          >
            {text("drafts/archived", "Archived Draft")}
          </SecondaryButton>
        </Tooltip>
      )}
      {!isBoard && <Placed at="page-mask" />}
      <span className="ml-auto" />
      {isOnText && <MoreTools />}
      <Placed at="active-chat" />
      {isOnText && !isDocument && <Placed at="table-read" />}
      {!isSnapshot && <LearnAboutAi />}
      {!isBible && <SnapshotsMenu where={where} />}
      {isSnapshot && <ResetButton isMerged={Boolean(open?.["merged-at"])} />}
      {open && !isOnMain && hasMain && !isSnapshot && !open["merged-at"] && <MergeButton id={open.id} />}
      {!isBoard && <Placed at="editor-bar-end" otherwise={<span className="editor-bar-room" />} />}
    </div>
  );
}
