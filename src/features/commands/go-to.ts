import { event, handle } from "@client/core/loop/events";
import { editedScript } from "@client/core/records/script-records";
import { printedPages } from "@client/core/state/printed-pages";
import type { State } from "@client/core/state/state";
import { lookup } from "@model/data";
import type { Analysis } from "@model/document/analysis/analysis";
import { navigationItems, pageBreaks } from "@model/document/analysis/analysis-readers";
import { pageNumbersAt } from "@model/document/analysis/page-label";
import { mainOrder } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { formatSceneNumber } from "@model/document/screenplay/scene-number";

/** Among locked pages and numbered scenes, the one that carries the number needn't be the so-manieth. */
function startWithNumber(
  state: State,
  analysis: Analysis,
  typed: string,
  isScene: boolean,
): ParagraphId | undefined {
  const format = state.document?.format;
  const settings = editedScript(state)?.info?.page;
  const number = Number.parseInt(typed, 10);
  if (!isScene)
    return pageBreaks(analysis).find((_, page) => {
      const numbers = pageNumbersAt(analysis, page, settings);
      return numbers && numbers[0] <= number && number <= numbers[1];
    });
  const scene = navigationItems(analysis).find(
    ({ "scene-number": own }) =>
      own && formatSceneNumber(own, lookup(format?.elements, ":scene")).toLowerCase() === typed.toLowerCase(),
  );
  return scene?.["paragraph-id"];
}

handle(":focus/go-to", ({ state, text }, { number: given, "scene?": isScene = false }) => {
  const typed = String(given ?? "").trim();
  const number = Number.parseInt(typed, 10);
  if (typed === "" || (!isScene && Number.isNaN(number))) return;
  const analysis = printedPages(state);
  const starts = !analysis ? [] : isScene ? analysis["outline-order"] : pageBreaks(analysis);
  const index = Math.min(starts.length, isScene ? number : Math.max(1, number)) - 1;
  // Whoever asks for a scene 34A that isn't there doesn't mean the 34th.
  const nearest = isScene && !/^\d+$/.test(typed) ? undefined : starts[index];
  const id = (analysis && startWithNumber(state, analysis, typed, isScene)) ?? nearest;
  if (id)
    return {
      dispatch: [
        event(":focus/scroll-to", {
          "paragraph-id": id,
          "order-path": mainOrder,
          block: "start",
          "conservative?": false,
          "focus?": true,
        }),
      ],
    };
  const what = isScene ? text("scene", "Scene") : text("page", "Page");
  const message = text("x-not-found", "%1 not found", [what]);
  return { dispatch: [event(":notifications/show", { "flash?": true, "disappear-after": 1000, message })] };
});
