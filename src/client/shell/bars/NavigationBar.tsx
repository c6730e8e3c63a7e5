/*
 * Builds the navigation bar and registers it as a view that the shell places by name. The topic
 * splits it in two: a desk gets its own menu, while the editor gets breadcrumbs, sync state, a
 * view switch and tools that depend on role and kind of script. The parts don't pass data to each
 * other; they read queries and open flags and send events. Those flags also feed the visibility
 * rule, so in focus mode an open menu holds the bar in place.
 */
import { event } from "@client/core/loop/events";
import { isDeskTopic } from "@client/core/records/desk-records";
import { isGuest } from "@client/core/state/account";
import type { EditorView } from "@client/core/state/editor-view";
import { useApp, useQuery } from "@client/core/views/view";
import { keepCaret } from "@client/core/window/leaving";
import { IconButton } from "@client/ui/buttons/IconButton";
import { MenuButton } from "@client/ui/overlays/MenuButton";
import { useOpen } from "@client/ui/overlays/open-flag";
import { Popover } from "@client/ui/overlays/Popover";
import { classes } from "@client/ui/styles/colors";
import { getIn } from "@model/data";
import { type MouseEvent, useRef } from "react";
import { isSnapshotTopic } from "../frame-queries";
import { menuEntry } from "../menu-entries";
import { Placed, placeView } from "../places";
import { useOpenScript } from "../use-open-script";
import { AppUpdate } from "./AppUpdate";
import { Breadcrumbs } from "./Breadcrumbs";
import { CollaboratorAvatars } from "./CollaboratorAvatars";
import { DeskMenu } from "./DeskMenu";
import { HomeButton, recentFlag } from "./HomeButton";
import { NavButton } from "./NavButton";
import { SyncDot } from "./SyncDot";
import "./bars.css";

/**
 * These flags are shared between the overlays that open on them and useVisibility. The quick
 * preferences close themselves with the same settings flag, so changing it here alone would leave
 * that popover open.
 */
const settingsFlag = ":settings/popover-open?";
const moreFlag = ":nav-bar/more-open?";

function OpenInApp() {
  const { text } = useApp();
  const isInApp = useQuery(":env-info")?.["app?"];
  const account = useQuery(":current-account");
  // The missing account is tested before isGuest, so the button stays away until there is an
  // account to hand over.
  if (isInApp || !account || isGuest(account)) return null;
  return (
    <NavButton
      icon=":ui/app"
      label={text("nav/open-in-app", "Open in app")}
      onClick={event(":open-app-with-token", { "current-topic?": true })}
    />
  );
}

function SearchButton({ isDesk }: { readonly isDesk: boolean }) {
  const { text } = useApp();
  // Read on a line of its own, since behind the || below this hook would be skipped whenever the
  // command palette is open.
  const isSearching = useOpen(":search/open?");
  // Either overlay makes the button active, and a click then closes both, so it needn't know which
  // one is open. Otherwise a click opens the palette.
  const isActive = useOpen(":ui.commands/modal") || isSearching;
  return (
    <NavButton
      icon=":phosphor/magnifying-glass"
      label={isDesk ? text("nav/search-commands", "Search commands") : text("search", "Search")}
      active={isActive}
      onClick={
        isActive
          ? [event(":commands.palette/close"), event(":search/close")]
          : event(":commands.palette/open", {})
      }
    />
  );
}

/**
 * A disabled view keeps its place in the switch but can't be chosen. A view that doesn't apply at
 * all is false instead and is filtered out.
 */
type ViewButton = { readonly view: EditorView; readonly label: string; readonly disabled?: boolean };

function ViewSwitch() {
  const { dispatch, text } = useApp();
  const topic = useQuery(":topic");
  const isDocument = useQuery(":plumetta?");
  const isBible = useQuery(":drafts/bible?");
  const isSchedule = useQuery(":drafts/schedule?");
  const mayReadScript = useQuery(":script-access?");
  const hasOutline = useQuery(":outline-access?");
  const isResearch = useQuery(":research-mode/open?");
  const isReview = useQuery(":review-or-pre?");
  const isBoard = useOpen(":outline/board?");
  // A topic is a list whose first entry tells its kind; without a topic both checks come out
  // false.
  const isDraft = topic?.[0] === ":drafts";
  const isMerge = topic?.[0] === ":merge";
  const layout = useQuery(":ui/setting-value", ":board-layout");
  // The layout setting counts on drafts alone. On a merge the same stored value still leads to the
  // board.
  const isTreatment = isDraft && layout === ":treatment";
  const hasBoard = useQuery(":merge/board?");
  const outline = text("nav/outline", "Outline");
  // Boolean() matters here: the filter below removes exactly false, so an undefined or null access
  // value would slip through and break the destructuring of the buttons.
  const script: ViewButton | false = Boolean(mayReadScript) && {
    view: ":script",
    label: isBible
      ? text("nav/title-page", "Title Page")
      : isDocument
        ? text("nav/write", "Write")
        : text("nav/script", "Script"),
  };
  // On a merge the button stays visible, but is disabled unless the merge has a board.
  const board: ViewButton | false = Boolean(hasOutline) && {
    view: ":board",
    label: isBible
      ? text("nav/season-overview", "Season Overview")
      : isDocument
        ? outline
        : text("nav/beats", "Beats"),
    disabled: isMerge && !hasBoard,
  };
  // Left out for a bible, and merely disabled outside drafts, so the switch keeps its three
  // buttons there.
  const treatment: ViewButton | false = Boolean(hasOutline) &&
    !isBible && {
      view: ":treatment",
      label: outline,
      disabled: !isDraft,
    };
  const research: ViewButton = {
    view: ":research",
    label: text("nav/develop", "Develop"),
    disabled: isMerge || isSnapshotTopic(topic),
  };
  // A document puts research first and has no treatment; the other kinds have no research button.
  // The order of these lists is the order on screen.
  const buttons = (isDocument ? [research, board, script] : [script, board, treatment]).filter(
    (each) => each !== false,
  );
  // One button alone would switch nothing. Script access without outline access leaves just the
  // script and hides the switch, while a document still has research and script, which makes two.
  if (isSchedule || isReview || buttons.length < 2) return null;
  // The order decides: research mode wins over an open board, and without a board the script is
  // current. With the board open and the layout at ":treatment", a draft marks the treatment and a
  // merge marks the board.
  const current: EditorView = isResearch
    ? ":research"
    : !isBoard
      ? ":script"
      : isTreatment
        ? ":treatment"
        : ":board";
  // The ids come from the view without its colon, so ":board" gives "top-bar--show-board-btn".
  // Renaming a view changes the id as well.
  return (
    <div className="view-switch">
      {buttons.map(({ view, label, disabled }) => (
        <button
          key={view}
          id={`top-bar--show-${view.slice(1)}-btn`}
          type="button"
          aria-pressed={view === current}
          disabled={disabled}
          onMouseDown={keepCaret}
          onClick={() => dispatch(event(":nav-bar/set-view", { view }))}
        >
          {label}
        </button>
      ))}
    </div>
  );
}

/**
 * Builds the menu anew from the script, the topic and the account. Conditions stand in front of
 * the entries, so one that doesn't apply leaves a false value in its place and the order of the
 * rest holds.
 */
function MoreMenu() {
  const { text } = useApp();
  const isSchedule = useQuery(":drafts/schedule?");
  const isDocument = useQuery(":plumetta?");
  const isMerge = useQuery(":topic")?.[0] === ":merge";
  const account = useQuery(":current-account");
  const isTeacher = Boolean(account?.["teacher?"]);
  const script = useOpenScript();
  // The path is walked with getIn because the script may not be there yet; Boolean turns an absent
  // setting into a plain no. A schedule offers distribution without this setting, whereas a script
  // needs it.
  const isDistributed = Boolean(getIn(script, [":info", ":distro", ":enabled?"]));
  const items = [
    !isMerge &&
      menuEntry(
        isSchedule ? text("nav/export", "Export...") : text("nav/export-file", "Export file..."),
        ":phosphor/download-simple",
        event(":export-dialog/toggle"),
        { "shortcut-id": ":export/open" },
      ),
    isDocument &&
      !isMerge &&
      menuEntry(text("nav/print", "Print or save as PDF..."), ":phosphor/printer", event(":scripts/print"), {
        "shortcut-id": ":scripts/print",
      }),
    menuEntry(
      text("nav/manage-collaborators", "Manage Collaborators..."),
      ":phosphor/users",
      event(":share-modal/toggle"),
    ),
    !isSchedule &&
      !isGuest(account) &&
      menuEntry(
        text("nav/create-template", "Create Template..."),
        ":settings/templates",
        event(":outline.templates/start"),
      ),
    isTeacher &&
      menuEntry(
        text("nav/create-assignment", "Create Assignment..."),
        ":phosphor/chalkboard-teacher",
        event(":ui/toggle-on", { flag: ":assignment/modal-open?" }),
      ),
    // Who shares only a draft sees nothing of what was sent.
    script?.["access-level"] !== ":draft" &&
      (isSchedule || (!isDocument && isDistributed)) &&
      menuEntry(
        isSchedule
          ? text("nav/distribute", "Distribute...")
          : text("nav/distribute-script", "Distribute script..."),
        ":phosphor/paper-plane-right",
        event(":production.distro/open"),
      ),
  ];
  return (
    <MenuButton
      id="nav-bar-more-button"
      aria-label={text("more", "More")}
      size={20}
      small={false}
      popoverFlag={moreFlag}
      items={items}
    />
  );
}

/**
 * The button and its popover meet in two places: the ref gives the anchor, and the flag opens the
 * one and marks the other as active. The content is looked up by its place name, so this module
 * doesn't import the preferences.
 */
function SettingsButton() {
  const { text } = useApp();
  const button = useRef<HTMLButtonElement>(null);
  const isOpen = useOpen(settingsFlag);
  return (
    <>
      <NavButton
        ref={button}
        id="nav-bar-settings-button"
        icon=":phosphor/gear-six"
        label={text("settings", "Settings")}
        active={isOpen}
        aria-haspopup="dialog"
        aria-expanded={isOpen}
        onClick={event(":settings/toggle-popover")}
      />
      <Popover
        open={settingsFlag}
        anchor={button}
        anchorCorner="bottom right"
        popoverCorner="top right"
        offset={[0, 4]}
        shadow
      >
        <Placed at="settings/quick-preferences" />
      </Popover>
    </>
  );
}

function EditorTools() {
  const { text } = useApp();
  const isDocument = useQuery(":plumetta?");
  const isReadonly = useQuery(":readonly?");
  const isDraft = useQuery(":topic/draft?");
  // A draft from the cache is locked for everybody, so that tells nothing.
  const role = useQuery(":drafts/my-role");
  const isReader = role === "readonly";
  // Export gets a button of its own on a snapshot, and on a draft for the roles "readonly" and
  // "comment". The topic query sits in the first operand, so it runs on each render.
  const lacksMenu = isSnapshotTopic(useQuery(":topic")) || (isDraft && (isReader || role === "comment"));
  const modal = useQuery(":main-modal");
  const isReview = useQuery(":review-or-pre?");
  const isSchedule = useQuery(":drafts/schedule?");
  const mayReadScript = useQuery(":script-access?");
  // Read-only state divides the tools: with it, a draft shows the collaborators button, captioned
  // for the "readonly" role; without it, the share button and the More menu appear. Settings are
  // there in both cases.
  return (
    <>
      <CollaboratorAvatars />
      {/* Readers can leave there. */}
      {isReadonly && isDraft && (
        <NavButton
          icon=":phosphor/users"
          label={text("collab/collaborators", "Collaborators")}
          caption={isReader ? text("roles/readonly", "Read only") : undefined}
          onClick={event(":share-modal/toggle")}
        />
      )}
      {lacksMenu && (
        <NavButton
          icon=":phosphor/download-simple"
          label={text("export", "Export")}
          onClick={event(":export-dialog/toggle")}
        />
      )}
      {!isReadonly && (
        <IconButton
          id="nav-bar-share-button"
          keepFocus
          icon=":ui/plus"
          size={16}
          small
          tooltip={{ label: text("share", "Share"), placement: ":bottom" }}
          onClick={event(":share-modal/toggle")}
        />
      )}
      {!isDocument && !isReview && !isSchedule && mayReadScript && (
        <NavButton
          icon=":sidebar/status"
          label={text("reports", "Reports")}
          active={modal?.component === ":reports"}
          onClick={event(":reports/toggle", { tab: ":cast-report" })}
        />
      )}
      {!isReadonly && <MoreMenu />}
      <SettingsButton />
    </>
  );
}

/** In focus mode the bar goes away, except while it has something to tell or is in use. */
function useVisibility(isDesk: boolean) {
  const isFocusMode = useQuery(":focus-mode?");
  const isBoard = useOpen(":outline/board?");
  const isSelecting = Boolean(useQuery(":selection/selecting?"));
  const bar = useQuery(":nav-bar");
  // An array rather than a chain of ||, because each entry is a hook and must run on every render,
  // even when an earlier reason already holds.
  const reasons = [
    bar?.visibility === ":show",
    useQuery(":top-menu/show?"),
    !useQuery(":connected?"),
    !useQuery(":db/ready?"),
    useOpen(settingsFlag),
    useOpen(moreFlag),
    useOpen(recentFlag),
    useOpen(":nav-bar/highlight-dropdown"),
    useOpen(":snapshots/changes-menu-open"),
  ];
  // A pinned bar ignores focus mode and the mouse. The desk and the open board pin it even while
  // focus mode is on.
  const isPinned = isDesk || isBoard || !isFocusMode;
  // Selecting outweighs every reason but not the pin. In focus mode over a script, a lost
  // connection shows the bar, and it goes away while a selection is being made.
  const isVisible = isPinned || (!isSelecting && reasons.some(Boolean));
  return { isPinned, isVisible, isSelecting };
}

/**
 * Keeps a press on the bar from bubbling to React handlers of the elements around it.
 */
const stop = (press: MouseEvent) => press.stopPropagation();

function NavigationBar() {
  const { dispatch, text } = useApp();
  const isDesk = isDeskTopic(useQuery(":topic"));
  const isDeskReady = useQuery(":desk/loaded?");
  const { isPinned, isVisible, isSelecting } = useVisibility(isDesk);
  // Hiding is done with a class, so the bar and its overlays stay mounted. Mouse events change the
  // visibility just while the bar isn't pinned: entering shows it at once, leaving asks for a
  // delayed hide. A desk also stays hidden until it has loaded.
  return (
    <nav
      id="navbar"
      aria-label={text("navigation", "Navigation")}
      className={classes(
        "nav-bar",
        (!isVisible || (isDesk && !isDeskReady)) && "is-hidden",
        !isPinned && "is-loose",
        isSelecting && "pe-n",
      )}
      onMouseEnter={() => isPinned || dispatch(event(":nav-bar/set-visibility", { visibility: ":show" }))}
      onMouseLeave={() => isPinned || dispatch(event(":nav-bar/hide-soon"))}
      onMouseDown={stop}
    >
      <div className="nav-group">
        <HomeButton isDesk={isDesk} />
        <OpenInApp />
        <SearchButton isDesk={isDesk} />
        <Placed at="notifications-button" otherwise={<span className="w2" />} />
        {!isDesk && (
          <>
            <Placed at="writing-challenge" />
            <SyncDot />
            <Breadcrumbs />
          </>
        )}
        <AppUpdate />
      </div>
      <div>{!isDesk && <ViewSwitch />}</div>
      <div className="nav-group justify-end">{isDesk ? isDeskReady && <DeskMenu /> : <EditorTools />}</div>
    </nav>
  );
}

// Runs on import, so some module has to import this one for the bar to be found under its name.
placeView("navigation-bar", NavigationBar);
