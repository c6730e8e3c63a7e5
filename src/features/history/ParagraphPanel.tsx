/*
 * Shows the history or the alternates of the paragraph named in the edit state, in a side view
 * and, when the window is narrow, over the editor. Other code opens, switches or closes the panel
 * by events, and this component follows the query.
 */
import type { EditState } from "@client/core/state/state";
import { query } from "@client/core/views/queries";
import { useApp, useQuery } from "@client/core/views/view";
import { surfaceStyle } from "@client/page/paragraphs/paragraph-box";
import { placeOverEditor, placeView } from "@client/shell/places";
import { classes } from "@client/ui/styles/colors";
import { AlternatesPanel } from "./AlternatesPanel";
import { HistoryPanel } from "./HistoryPanel";

declare module "@client/core/views/queries" {
  interface Queries {
    ":history/panel": () => EditState["history/paragraph"];
  }
}

query(":history/panel", () => [":edit", ":history/paragraph"]);

/** One paragraph's earlier wordings, or its alternates. */
function ParagraphPanel() {
  const { text } = useApp();
  const { "paragraph-id": id, tab } = useQuery(":history/panel") ?? {};
  const paragraph = useQuery(":paragraph-raw", id ?? "");
  const surface = useQuery(":page/surface");
  const fontClass = useQuery(":layout/font-class");
  // This return has to come after all the hooks, which is why the queries above accept a missing
  // id.
  if (!id) return null;
  // History is the default, and it also stands in when the paragraph itself isn't found, with a
  // bare paragraph made from the id.
  const isHistory = tab !== ":alts" || !paragraph;
  return (
    <section
      aria-label={isHistory ? text("history/title", "Paragraph history") : text("alternates", "Alternates")}
      className={classes("paragraph-panel", fontClass, surface.isNarrow && "is-narrow")}
      style={surfaceStyle(surface)}
      onMouseDown={(press) => press.stopPropagation()}
    >
      {isHistory ? (
        <HistoryPanel key={id} paragraph={paragraph ?? { id, kind: ":general" }} />
      ) : (
        <AlternatesPanel key={id} parent={paragraph} />
      )}
    </section>
  );
}

/** A narrow window has no room beside the page, so the panel lies over its lower part. */
const NarrowPanel = () => (useQuery(":window/narrow?") ? <ParagraphPanel /> : null);

placeView("aux:history", ParagraphPanel);
placeOverEditor(NarrowPanel);
