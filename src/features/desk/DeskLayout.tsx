import { isDeskTopic } from "@client/core/records/desk-records";
import { useApp, useQuery } from "@client/core/views/view";
import { Placed, placeView } from "@client/shell/places";
import { LoadingDots } from "@client/ui/displays/Dots";
import { classes } from "@client/ui/styles/colors";
import { print } from "@model/data";
import { type ReactNode, useLayoutEffect, useRef } from "react";
import { DeskSidebar, HelpEntries, ReviewsEntry, TeamsEntry } from "./DeskSidebar";
import { Dashboard } from "./dashboard/Dashboard";
import { DropZone } from "./imports/DropZone";
import { ScriptListHeader, ScriptSection } from "./lists/ScriptSection";

function DeskLayout() {
  const isNarrow = useQuery(":window/narrow?");
  // While it fades, the first keys of the next screen must not press the button that led there.
  const isLeaving = !isDeskTopic(useQuery(":topic"));
  return (
    <div className={classes("desk", isNarrow && "is-narrow")} inert={isLeaving}>
      <Placed at="desk/dialogs" />
      {!isNarrow && <DeskSidebar />}
      <DeskArea />
    </div>
  );
}

placeView("desk/layout", DeskLayout);

function DeskArea() {
  const area = useRef<HTMLElement>(null);
  const shown = print(useQuery(":desk/topic"));
  // biome-ignore lint/correctness/useExhaustiveDependencies: every page starts at its top
  useLayoutEffect(() => void area.current?.scrollTo(0, 0), [shown]);
  return (
    <main ref={area} id="desk-area" className="desk-area">
      <TabContent />
    </main>
  );
}

function TabContent() {
  const { text } = useApp();
  const tab = useQuery(":desk/tab");
  const isNarrow = useQuery(":window/narrow?");
  if (tab === ":projects") {
    return (
      <Page header={<Placed at="desk/projects-header" />} keepsHeader>
        <Placed at="desk/projects" otherwise={<LoadingDots center />} />
      </Page>
    );
  }
  if (tab === ":account" || tab === ":settings") {
    return (
      <Page header={<h1>{text("account", "Account")}</h1>}>
        {isNarrow && (
          <HelpEntries>
            <TeamsEntry />
          </HelpEntries>
        )}
        <Placed at="account/page" otherwise={<LoadingDots center />} />
      </Page>
    );
  }
  if (tab === ":reviews") {
    return (
      <Page header={<h1>{text("reviews", "Reviews")}</h1>}>
        <Placed at="desk/reviews" otherwise={<LoadingDots center />} />
      </Page>
    );
  }
  if (tab === ":documents" || tab === ":starred") {
    return (
      <Page key={tab} header={<ScriptListHeader view={tab} />}>
        <ScriptSection view={tab} listId="desk-scripts-list" />
      </Page>
    );
  }
  return (
    <Page header={<h1>{text("dashboard", "Dashboard")}</h1>} below={<Placed at="desk/banners" />}>
      {isNarrow && (
        <ul className="desk-entries">
          <ReviewsEntry />
        </ul>
      )}
      <Dashboard />
    </Page>
  );
}

type PageProps = {
  readonly header: ReactNode;
  /** It has controls that a phone needs too. */
  readonly keepsHeader?: boolean;
  /** Follows the panel in a wide window. */
  readonly below?: ReactNode;
  readonly children: ReactNode;
};

function Page({ header, keepsHeader, below, children }: PageProps) {
  const isNarrow = useQuery(":window/narrow?");
  const canImport = useQuery(":desk/imports?");
  return (
    <div className="desk-page">
      {(keepsHeader || !isNarrow) && <header className="desk-header">{header}</header>}
      <div className="desk-panel">{children}</div>
      {!isNarrow && below}
      {canImport && <DropZone />}
    </div>
  );
}
