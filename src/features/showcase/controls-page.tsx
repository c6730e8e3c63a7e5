/*
 * Draws a page of sample controls, gathering the modules in sections/ and laying each one out
 * under its title. The look is read from the address, held in state and turned into classes on the
 * root element at each render. The look "all" draws no sections itself: it shows four frames of
 * this same page, one for each other look. The menu, modal and notice layers are mounted once,
 * beside the sections, so they are there whichever look is chosen.
 */
import "@client/ui/styles";
import "./controls-page.css";
import { AppContext, useQuery } from "@client/core/views/view";
import { SegmentedGrid } from "@client/ui/buttons/SegmentedGrid";
import { ContextMenu } from "@client/ui/overlays/ContextMenu";
import { MainModal } from "@client/ui/overlays/MainModal";
import { NoticeLayer } from "@client/ui/overlays/NoticeLayer";
import { type ComponentType, type CSSProperties, StrictMode, useState } from "react";
import { createRoot } from "react-dom/client";
import { showcaseApp } from "./controls-page-app";

/** What a file in sections/ exports: some controls in all their states. */
export type Section = {
  readonly title: string;
  /** Sections stand in this order. */
  readonly place: number;
  /** How many of the page's twelve columns it takes. */
  readonly columns: number;
  /** Stands on the bare ground, for panels that bring a paper of their own. */
  readonly isBare?: boolean;
  readonly default: ComponentType;
};

/**
 * With eager the glob gives the modules themselves instead of loader functions, so place can be
 * read at once for sorting. Modules with equal places keep the order of the glob, as the sort is
 * stable.
 */
const sections = Object.values(import.meta.glob<Section>("./sections/*.tsx", { eager: true })).sort(
  (a, b) => a.place - b.place,
);

/**
 * "All" has to stay last: the frames are made from slice(0, 4), and a frame that showed "all"
 * would draw frames in its turn.
 */
const looks = [
  { label: "Kestrane", value: "" },
  { label: "Kestrane dark", value: "dark" },
  { label: "Plumetta", value: "plumetta" },
  { label: "Plumetta dark", value: "plumetta-dark" },
  { label: "All", value: "all" },
] as const;

/** The address says how the page looks, so that a picture can be taken of each: #plumetta-dark. */
function show(look: string): void {
  const { classList } = document.documentElement;
  // The second argument forces each class on or off, so nothing of the previous look is left
  // behind. "plumetta-dark" passes both tests, "dark" only the second, "all" neither.
  classList.toggle("plumetta", look.startsWith("plumetta"));
  classList.toggle("dark-mode", look.endsWith("dark"));
}

/**
 * Shows the last four deeds: after A, B, C, D, E it reads "B · C · D · E". It stays empty while
 * the query has no value.
 */
const LastDeeds = () => (
  <output id="done" className="flex-g1 ph4 f7 strong-muted truncate">
    {useQuery(":controls/done")?.slice(-4).join(" · ")}
  </output>
);

function ControlsPage() {
  // slice(1) drops the "#". The hash is read only when the component mounts; after that the state
  // leads.
  const [look, setLook] = useState(location.hash.slice(1));
  show(look);
  const choose = (value: string) => {
    // replaceState adds no history entry and fires no hashchange event, so the state has to be set
    // as well for the page to redraw.
    history.replaceState(null, "", `#${value}`);
    setLook(value);
  };
  return (
    <>
      <header className="controls-head">
        <h1>Controls</h1>
        <LastDeeds />
        <SegmentedGrid items={looks} active={look} onChange={choose} aria-label="Look" />
      </header>
      {look === "all" ? (
        <div className="controls-looks">
          {looks.slice(0, 4).map(({ label, value }) => (
            <iframe key={value} title={label} src={`${location.pathname}?alone#${value}`} />
          ))}
        </div>
      ) : (
        <main className="controls-grid">
          {sections.map(({ title, columns, isBare, default: Content }) => (
            <section
              key={title}
              aria-label={title}
              className={isBare ? "is-bare" : "is-paper"}
              style={{ "--columns": columns } as CSSProperties}
            >
              <h2>{title}</h2>
              <Content />
            </section>
          ))}
        </main>
      )}
      <ContextMenu />
      <MainModal />
      <NoticeLayer />
    </>
  );
}

createRoot(document.getElementById("app")!).render(
  <StrictMode>
    <AppContext value={showcaseApp}>
      <ControlsPage />
    </AppContext>
  </StrictMode>,
);
