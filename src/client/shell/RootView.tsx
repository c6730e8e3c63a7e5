import type { CrashData } from "@client/core/errors/crash-events";
import { event } from "@client/core/loop/events";
import type { TopicKind } from "@client/core/routes/topics";
import { unsupportedBrowser } from "@client/core/start/start";
import { ViewBoundary } from "@client/core/views/ViewBoundary";
import { useApp, useQuery } from "@client/core/views/view";
import { Icon } from "@client/ui/icons/Icon";
import { usePresence } from "@client/ui/instance";
import { ContextMenu } from "@client/ui/overlays/ContextMenu";
import { MainModal } from "@client/ui/overlays/MainModal";
import { Modal } from "@client/ui/overlays/Modal";
import { NoticeLayer } from "@client/ui/overlays/NoticeLayer";
import { OverlayHost } from "@client/ui/overlays/OverlayLayer";
import { isFlag } from "@client/ui/overlays/open-flag";
import { classes } from "@client/ui/styles/colors";
import { type DragEvent, type ReactNode, useLayoutEffect } from "react";
import { CrashScreen } from "./CrashScreen";
import { dropFiles, hasFiles } from "./file-drop";
import { Logo } from "./Logo";
import { Placed, placedModals, type WindowModal } from "./places";
import { UpdateRequired, UpgradingScreen } from "./UpgradingScreen";

const accountTopics: ReadonlySet<TopicKind | undefined> = new Set<TopicKind>([
  ":login",
  ":signup",
  ":invites",
  ":oauth-idp/authorize",
  ":quick-create",
  ":collaborate",
  ":session/oauth",
  ":password-reset",
  ":welcome",
]);
const deskTopics: ReadonlySet<TopicKind | undefined> = new Set<TopicKind>([
  ":desk",
  ":desk/project-folder",
  ":revisions/hub",
  ":admin/compare",
]);

/** Whatever is neither about the account nor a desk is written or read on the page. */
const isEditorTopic = (kind: TopicKind | undefined): boolean =>
  kind !== undefined && !accountTopics.has(kind) && !deskTopics.has(kind);

/** Stays in the page for as long as its leaving takes. */
function Transition(props: {
  readonly name: string;
  readonly isShown: boolean;
  readonly milliseconds: number;
  readonly children: ReactNode;
}) {
  const { isPresent, isLeaving } = usePresence(props.isShown, props.milliseconds);
  if (!isPresent) return null;
  return <div className={classes(props.name, isLeaving && "is-leaving")}>{props.children}</div>;
}

const deskPlaces = {
  ":desk": "desk",
  ":desk/project-folder": "desk",
  ":revisions/hub": "revisions-hub",
  ":admin/compare": "compare",
} as const;

/** The desk and the editor, which fade into each other. */
function Workspace() {
  const kind = useQuery(":topic")?.[0];
  const isNarrow = Boolean(useQuery(":window/narrow?"));
  const isDesk = kind === ":desk" || kind === ":desk/project-folder";
  const isEditor = isEditorTopic(kind);
  const deskKind = deskTopics.has(kind) ? (kind as keyof typeof deskPlaces) : undefined;
  return (
    <>
      <Transition name="desk-transition" isShown={deskKind !== undefined} milliseconds={1000}>
        <Placed at={deskPlaces[deskKind ?? ":desk"]} otherwise={<Waiting />} />
      </Transition>
      <div
        key="editor-container"
        className={classes("editor-container", !isDesk && "h-100", !isDesk && !isEditor && "pe-n")}
      >
        <Transition name="navbar-transition" isShown={!isNarrow && (isDesk || isEditor)} milliseconds={500}>
          <Placed at="navigation-bar" />
        </Transition>
        <div key="editor" className="editor-fade" style={{ opacity: isEditor ? "100%" : "0%" }}>
          <Transition name="editor-transition" isShown={isEditor} milliseconds={500}>
            <Placed at="editor" otherwise={<Waiting />} />
          </Transition>
        </div>
      </div>
    </>
  );
}

const Waiting = () => (
  <div className="window-center">
    <Logo />
  </div>
);

/** Account topics whose screen is another one's. */
function AccountScreen({ kind }: { readonly kind: TopicKind }) {
  const isDesktop = useQuery(":system/desktop?");
  const isIos = useQuery(":system/ios?");
  const isHere = useQuery(":ui/toggled?", ":session/sign-in-here?");
  if ((isDesktop || isIos) && !isHere && (kind === ":login" || kind === ":signup"))
    return <Placed at="app-sign-in" otherwise={<Waiting />} />;
  return <Placed at={kind === ":invites" ? ":signup" : kind} otherwise={<Waiting />} />;
}

/** What fills the window: a failure, an update, an account screen or the workspace. */
function MainContent() {
  const kind = useQuery(":topic")?.[0];
  const crash = useQuery(":crash") as CrashData | null | undefined;
  const isForced = useQuery(":app-update")?.["forced?"];
  const isIos = useQuery(":system/ios?");
  const isDesktop = useQuery(":system/desktop?");
  const isWindows = useQuery(":system/platform?", ":win");
  const isTooOld = useQuery(":system/fail-browser?");
  const awaitsFeatures = useQuery(":system/awaits-features?");
  const isSignedIn = Boolean(useQuery(":current-account"));
  // No event is handled meanwhile, so a form would only seem to work.
  if (awaitsFeatures && isSignedIn) return <Waiting />;
  if (kind === ":drafts" && isTooOld)
    return <CrashScreen crash={{ ...crash, "unsupported-browser?": true, ...unsupportedBrowser }} />;
  // Another failure begins with its details closed.
  if (crash) return <CrashScreen key={crash.title} crash={crash} />;
  if (isForced) return isIos || (isDesktop && isWindows) ? <UpdateRequired /> : <UpgradingScreen />;
  if (kind && accountTopics.has(kind)) return <AccountScreen kind={kind} />;
  return <Workspace />;
}

function PlacedModal({ open, view: View, ...modal }: WindowModal) {
  const { subscribe } = useApp();
  return (
    <Modal {...modal} open={isFlag(open) ? open : subscribe(open.when)}>
      <View />
    </Modal>
  );
}

const modalsOfWindow = () => placedModals().map(([place, modal]) => <PlacedModal key={place} {...modal} />);

/** The one view of the window: layers that are always there, and the main content below them. */
export function RootView() {
  const app = useApp();
  const kind = useQuery(":topic")?.[0];
  const isDark = useQuery(":settings/dark?");
  const isDevelopment = useQuery(":system/dev?");
  const isNarrow = useQuery(":window/narrow?");
  const crash = useQuery(":crash") as CrashData | null | undefined;
  // Draws the places anew when the features have filled them.
  useQuery(":system/awaits-features?");
  // On the page itself, since menus and dialogs are drawn outside of this view.
  useLayoutEffect(() => {
    document.documentElement.classList.toggle("dark-mode", isDark);
  }, [isDark]);
  // The paragraphs have a checker of their own; all other fields take the browser's, as it thinks best.
  const isUnchecked = Boolean(useQuery(":settings/value", [":spelling", ":disabled?"]));
  useLayoutEffect(() => {
    if (!isUnchecked) return undefined;
    const { documentElement: root } = document;
    root.spellcheck = false;
    return () => root.removeAttribute("spellcheck");
  }, [isUnchecked]);
  // What the desk shows lies outside of any draft, so a dropped file becomes a new one there.
  const isWorkspace = kind === ":desk" || kind === ":desk/project-folder" || isEditorTopic(kind);
  const dragOver = (drag: DragEvent) => {
    if (!hasFiles(drag)) return;
    drag.preventDefault();
    if (isWorkspace) app.dispatch(event(":paragraphs/drag-over-file", {}));
  };
  return (
    <OverlayHost>
      <Placed at="menu-bar" />
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the whole window takes files */}
      <div
        className="root"
        onDragOver={dragOver}
        onDragLeave={() => app.dispatch(event(":paragraphs/drag-over-file", { "leave?": true }))}
        onDrop={dropFiles(app, isWorkspace)}
      >
        <style id="collab-style" />

        <div id="citation-icon" className="off-screen">
          <Icon icon=":phosphor/quotes" size={16} />
        </div>
        {isDevelopment && <Placed at="developer-tools" />}
        <NoticeLayer />
        <ViewBoundary failed={(retry) => <CrashScreen crash={crash} retry={retry} />}>
          <ContextMenu />
          <Placed at="cursor-guide" />
          {modalsOfWindow()}
          <MainModal />
          <Placed at="help-video" />
          {isNarrow && isWorkspace && kind !== ":merge" && <Placed at="narrow-layout" />}
          <MainContent />
        </ViewBoundary>
      </div>
    </OverlayHost>
  );
}
