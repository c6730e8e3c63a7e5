import { event } from "@client/core/loop/events";
import { isDeskTopic, refetchDesk } from "@client/core/records/desk-records";
import { nameWithStudent, sharedProjectId } from "@client/core/records/script-records";
import { topic } from "@client/core/routes/topics";
import type { Text } from "@client/core/views/translation";
import { useApp, useQuery } from "@client/core/views/view";
import { IconButton } from "@client/ui/buttons/IconButton";
import { Icon, type IconId } from "@client/ui/icons/Icon";
import { useEscape } from "@client/ui/overlays/escape";
import { MenuButton } from "@client/ui/overlays/MenuButton";
import { useOpen } from "@client/ui/overlays/open-flag";
import { classes } from "@client/ui/styles/colors";
import { useAnswers } from "@client/ui/use-answers";
import type { Keyword } from "@model/data";
import { hidesScript } from "@model/merge/shown-part";
import { Fragment, useEffect } from "react";
import { menuEntry } from "../menu-entries";
import { isPlaced, Placed, placeView } from "../places";
import { useDraftsOf, useOpenScript } from "../use-open-script";
import { NarrowWritingBars } from "./NarrowWritingBars";
import { SyncDot } from "./SyncDot";
import "./narrow.css";

type Tab = { readonly name: string; readonly label: string; readonly icon: IconId };

const deskTabs: readonly Tab[] = [
  { name: "dashboard", label: "Dashboard", icon: ":sidebar/home" },
  { name: "documents", label: "Documents", icon: ":desk/scripts" },
  { name: "starred", label: "Pins", icon: ":phosphor/push-pin" },
  { name: "projects", label: "Projects", icon: ":phosphor/squares-four" },
  { name: "account", label: "Account", icon: ":phosphor/gear-six" },
];

const documentTab: Tab = { name: "document", label: "Document", icon: ":desk/scripts" };
const featureTabs = [
  { name: "contents", label: "Contents", icon: ":sidebar/contents" },
  { name: "notes", label: "Notes", icon: ":sidebar/note" },
  { name: "comments", label: "Comments", icon: ":sidebar/comments" },
  { name: "stash", label: "Stash", icon: ":sidebar/stash" },
] as const;

/** A review has its text, and comments once it is started. */
function usePlacedTabs() {
  const review = useQuery(":review-or-pre?");
  const isOffered = (name: string) => !review || (review === ":reviews" && name === "comments");
  return featureTabs.filter(({ name }) => isOffered(name) && isPlaced(`narrow:${name}`));
}

/** The tab that a narrow editor shows in place of the document. */
export function useNarrowTab() {
  const chosen = useQuery(":ui/setting-value", ":mobile/editor-tab");
  return usePlacedTabs().find(({ name }) => `:${name}` === chosen)?.name;
}

type TabBarProps = {
  readonly tabs: readonly Tab[];
  readonly active: string;
  readonly choose: (tab: Keyword) => void;
};

const tabLabel = (text: Text, { name, label }: Tab): string => text(`narrow-tabs/${name}`, label);

const TabBar = ({ tabs, active, choose }: TabBarProps) => {
  const { text } = useApp();
  return (
    <nav className="narrow-tabs">
      {tabs.map((tab) => (
        <button
          key={tab.name}
          type="button"
          aria-current={tab.name === active}
          onClick={() => choose(`:${tab.name}`)}
        >
          <Icon icon={tab.icon} size={24} noColor {...(tab.name === active && { variant: "fill" })} />
          {tabLabel(text, tab)}
        </button>
      ))}
    </nav>
  );
};

function DeskBars() {
  const { text, transition } = useApp();
  const shown = useQuery(":desk/tab");
  const isLoading = useQuery(":desk/data")?.["remote/loading?"];
  const tab = deskTabs.find(({ name }) => `:${name}` === shown) ?? deskTabs[0]!;
  const title =
    shown === ":reviews"
      ? text("reviews", "Reviews")
      : tab.name === "documents"
        ? text("scripts", "Scripts")
        : tabLabel(text, tab);
  return (
    <>
      <header className="narrow-bar is-top">
        <h1 className="f4 semibold ml2 mr-auto">{title}</h1>
        <Placed at="notifications-button" />
        <IconButton
          icon=":ui/reload"
          aria-label={text("refresh", "Refresh")}
          loading={isLoading}
          onClick={refetchDesk}
        />
        <IconButton
          icon=":ui/plus"
          aria-label={text("new-script", "New Script")}
          onClick={event(":scripts/new", {})}
        />
      </header>
      <TabBar tabs={deskTabs} active={tab.name} choose={(chosen) => transition(topic(":desk", chosen))} />
    </>
  );
}

type Panel = ":draft-list" | ":view-menu";
const showPanel = (value: Panel | null) => event(":ui/set-value", { setting: ":top-menu/panel", value });

function shortTitle(title: string): string {
  const letters = [...title];
  return letters.length > 30 ? `${letters.slice(0, 27).join("")}...` : title;
}

const HISTORY_TAB = ":drafts-sidebar/tab";

function DraftList() {
  const { dispatch, text, transition } = useApp();
  const script = useOpenScript();
  const showsHistory = useQuery(":ui/setting-value", HISTORY_TAB) === ":history";
  const openId = useQuery(":edited-draft/id");
  const isMain = ({ id }: { readonly id: string }) => id === script?.["master-id"];
  const drafts = useDraftsOf(script);
  if (showsHistory) return <Placed at="snapshots/drafts-sidebar" />;
  return (
    <div className="narrow-drafts">
      {drafts.map((draft) => (
        <Fragment key={draft.id}>
          <button
            type="button"
            className={classes("list-row", !isMain(draft) && "is-copy")}
            aria-current={draft.id === openId}
            onClick={() => {
              dispatch(showPanel(null));
              if (draft.id !== openId) transition(topic(":drafts", draft.id));
            }}
          >
            <Icon icon={isMain(draft) ? ":phosphor/file-text" : ":phosphor/copy-simple"} size={20} noColor />
            <span className="truncate">
              {isMain(draft) ? text("main-draft", "Main Draft") : draft.description}
            </span>
          </button>
          {draft.id === openId && <Placed at="snapshots/narrow-tools" />}
        </Fragment>
      ))}
    </div>
  );
}

function DraftRow({ panel }: { readonly panel: unknown }) {
  const { dispatch, navigate, text } = useApp();
  const script = useOpenScript();
  const openId = useQuery(":edited-draft/id");
  const isReadonly = useQuery(":readonly?");
  const isReader = useQuery(":drafts/my-role") === "readonly";
  const isDraft = useQuery(":topic/draft?");
  const isReview = Boolean(useQuery(":review-or-pre?"));
  const isDocument = useQuery(":plumetta?");
  const wantsTableReads = Boolean(useQuery(":settings/value", [":table-reads?"]));
  const parts = useQuery(":edited-draft")?.info?.["excerpt-config"];
  const hasTableRead = wantsTableReads && !hidesScript(parts);
  const copy = useDraftsOf(script).find(({ id }) => id === openId && id !== script?.["master-id"]);
  const name = copy ? copy.description : script?.title && nameWithStudent(script, text);
  const title = name?.trim() || text("untitled-script", "Untitled script");
  const isSchedule = Boolean(useQuery(":drafts/schedule?"));
  const projectId = isSchedule ? sharedProjectId(script) : undefined;
  const [project] = useAnswers(":projects", projectId ? [projectId] : []);
  const mainKind = isSchedule
    ? (project?.name ?? script?.["project-name"])
    : text("main-draft", "Main Draft");
  const draftKind = copy ? text("branch-copy", "Branch Copy") : mainKind;
  const standing = [draftKind, isReader && text("roles/readonly", "Read only")].filter(Boolean).join(" – ");
  const hasDrafts = !isReview && !isSchedule;
  const exports = [
    menuEntry(
      text("export/pdf", "Export PDF"),
      ":phosphor/file-pdf",
      event(":scripts/quick-export", { format: ":pdf" }),
    ),
    hasTableRead &&
      menuEntry(
        text("table-read", "Table Read"),
        ":phosphor/play",
        event(":table-read/toggle", { "open?": true }),
      ),
    hasTableRead &&
      menuEntry(
        text("table-read/exports", "Table Read exports"),
        ":phosphor/user-sound",
        event(":table-read/toggle-export-modal"),
      ),
  ];
  const toggle = (own: Panel) => showPanel(panel === own ? null : own);
  return (
    <>
      <IconButton
        icon=":arrow/left"
        aria-label={text("back", "Back")}
        onClick={navigate(topic(":desk", ":back"))}
      />
      <button
        type="button"
        className={classes("narrow-title", !script && "is-empty")}
        disabled={!script || !hasDrafts}
        aria-expanded={panel === ":draft-list"}
        onClick={() => {
          dispatch(event(":ui/set-value", { setting: HISTORY_TAB, value: ":drafts" }));
          dispatch(toggle(":draft-list"));
        }}
      >
        <b>
          <span className="truncate">{shortTitle(title)}</span>
          {hasDrafts && <Icon icon=":caret/down" size={12} noColor />}
        </b>
        <small>{isReview ? text("review", "Review") : standing}</small>
      </button>
      {(!isReadonly || isDraft) && (
        <IconButton
          icon=":ui/follow"
          aria-label={isReadonly ? text("collab/collaborators", "Collaborators") : text("share", "Share")}
          onClick={event(":share-modal/toggle")}
        />
      )}
      {isSchedule && (
        <IconButton
          icon=":sidebar/export"
          aria-label={text("export", "Export")}
          onClick={event(":export-dialog/toggle", {})}
        />
      )}
      {!isDocument && hasDrafts && (
        <MenuButton
          icon=":sidebar/export"
          size={24}
          small={false}
          aria-label={text("export", "Export")}
          items={exports}
        />
      )}
      <IconButton
        icon=":phosphor/gear-six"
        aria-label={text("settings", "Settings")}
        active={panel === ":view-menu"}
        aria-expanded={panel === ":view-menu"}
        onClick={toggle(":view-menu")}
      />
      <SyncDot size={24} />
    </>
  );
}

function EditorBars() {
  const { dispatch } = useApp();
  const tab = useNarrowTab();
  const tabs = usePlacedTabs();
  const isSchedule = useQuery(":drafts/schedule?");
  const hasOwnBar = tab !== undefined && tab !== "contents";
  const chosen = useQuery(":ui/setting-value", ":top-menu/panel");
  const panel = hasOwnBar ? null : chosen;
  // The search lies below the bar.
  const isSearching = useOpen(":search/open?");
  // Until the page has been scrolled for the first time nobody has decided.
  const isShown = useQuery(":top-menu/show?") !== false || tab !== undefined || Boolean(panel) || isSearching;
  useEscape(Boolean(panel), () => dispatch(showPanel(null)));
  const shownTopic = useQuery(":topic");
  useEffect(() => {
    // What was chosen in the panel has led here.
    if (shownTopic) dispatch(showPanel(null));
  }, [shownTopic, dispatch]);
  const choose = (chosenTab: Keyword) => dispatch(event(":ui.mobile/set-editor-tab", { tab: chosenTab }));
  return (
    <>
      <header className={classes("narrow-bar is-top", !isShown && "is-away")} inert={!isShown}>
        {hasOwnBar ? <Placed at={`narrow-bar:${tab}`} /> : <DraftRow panel={panel} />}
      </header>
      {panel ? (
        <div className="narrow-panel fade-in">
          {panel === ":draft-list" ? <DraftList /> : <Placed at="settings/quick-preferences" />}
        </div>
      ) : (
        tab !== "comments" && <NarrowWritingBars />
      )}
      {tabs.length > 0 && !isSchedule && (
        <TabBar tabs={[documentTab, ...tabs]} active={tab ?? documentTab.name} choose={choose} />
      )}
    </>
  );
}

/** What a narrow window has in place of the navigation bar, the toolbar and the sidebars. */
const NarrowBars = () => (isDeskTopic(useQuery(":topic")) ? <DeskBars /> : <EditorBars />);

placeView("narrow-layout", NarrowBars);
