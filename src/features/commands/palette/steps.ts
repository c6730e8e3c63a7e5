import { errorNotice } from "@client/core/errors/error-notice";
import { event, handle } from "@client/core/loop/events";
import { action } from "@client/core/records/mutations";
import { displayTitle } from "@client/core/records/script-records";
import { topic } from "@client/core/routes/topics";
import { isDocumentFlavour, isUiToggled } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { colorFormat } from "@client/editing/format-events";
import { definePaletteStep, openStep, stepWords } from "@client/shell/palette-steps";
import { colorLabel, standardPalette } from "@client/ui/styles/colors";
import { findArticles } from "@features/help/support/HelpSearch";
import { fetchIndex, topicDraftId } from "@features/snapshots/records";
import { snapshotName } from "@features/snapshots/texts";
import { lookup, values } from "@model/data";
import { mainOrder, orderParagraphs, type Paragraph } from "@model/document/paragraph";
import { nameOfBeat } from "@model/document/paragraph-text";
import { wordsOf } from "@model/outline/namesakes";
import { beatOrder, linkedParagraph } from "@model/outline/outline";
import { newestFirst } from "@model/snapshots/snapshots";
import { bestScript, knownScripts, openScript } from "./scripts";
import { PALETTE_FLAG, paletteQuery } from "./state";

declare module "@client/core/loop/events" {
  interface Events {
    /** Says that the open step waits for the service, or no longer does. */
    ":commands.step/loading": { readonly "loading?": boolean };
    ":commands.step/fetch-failed": Record<never, never>;
  }
}

const loading = (isLoading: boolean) => event(":commands.step/loading", { "loading?": isLoading });
const failed = event(":commands.step/fetch-failed", {});

handle(":commands.step/loading", (_, { "loading?": set }) => ({
  "apply-ops": [setAt([":commands", ":loading?"], set)],
}));

handle(":commands.step/fetch-failed", ({ text }) => {
  const message = text("commands/list-failed", "The list could not be loaded. Please try again.");
  return { dispatch: [loading(false), errorNotice(message)] };
});

const isFetchingDesk = (state: State): boolean => Boolean(state.desk?.["remote/loading?"]);

definePaletteStep(":scripts", {
  isLoading: isFetchingDesk,
  choices: ({ state, text }) =>
    knownScripts(state).map((script) => ({
      label: displayTitle(script, text),
      icon: ":desk/scripts",
      event: openScript(script),
    })),
});

handle(":commands.script/?open", (context) => {
  const { state, text } = context;
  const script = isUiToggled(state, PALETTE_FLAG) ? bestScript(context, paletteQuery(state)) : undefined;
  if (script) return { dispatch: [event(":commands.palette/close"), openScript(script)] };
  const label = text("commands/open-script-step", "Open script");
  const placeholder = text("commands/search-scripts", "Search scripts");
  return { dispatch: [openStep({ name: ":scripts", label, placeholder })] };
});

definePaletteStep(":projects", {
  isLoading: isFetchingDesk,
  choices: ({ state }) =>
    [...values(state.projects)].flatMap((project) =>
      project?.id && project.name
        ? {
            label: project.name,
            icon: ":phosphor/squares-four",
            event: event(":transition", { topic: topic(":desk", ":projects", project.id) }),
          }
        : [],
    ),
});

handle(":commands.step/open-project", ({ text }, { "step-info": info }) => ({
  dispatch: [openStep({ ...stepWords(text, info), name: ":projects" })],
}));

/** A document's chapters are its headings, whether or not a beat stands for them. */
function chapters(state: State): readonly Paragraph[] {
  if (!isDocumentFlavour(state)) return [];
  const linked = new Set(beatOrder(state).map((id) => linkedParagraph(state, id)?.id));
  const headings = orderParagraphs(state, null, state.edit?.analysis?.["outline-order"] ?? []);
  return headings.filter((heading) => wordsOf(heading).trim() && !linked.has(heading.id));
}

definePaletteStep(":beats", {
  choices: ({ state, text }) => [
    ...orderParagraphs(state, null, beatOrder(state)).map((beat) => ({
      label: nameOfBeat(beat) || text("untitled", "Untitled"),
      icon: ":ui/block" as const,
      event: event(":outline/open-item", { id: beat.id, "in-script?": true }),
    })),
    ...chapters(state).map((heading) => ({
      label: wordsOf(heading).trim(),
      icon: ":sidebar/contents" as const,
      event: event(":focus/scroll-to", {
        "paragraph-id": heading.id,
        "order-path": mainOrder,
        block: "start",
        "conservative?": false,
        "focus?": true,
      }),
    })),
  ],
});

handle(":commands.step/go-to-beat", ({ text }) => ({
  dispatch: [openStep({ name: ":beats", label: text("commands/go-to-beat", "Go to beat") })],
}));

definePaletteStep(":text-colors", {
  choices: ({ text }, params) => {
    // Safe: only the handler below opens it.
    const mark = params as "highlight" | "text-color";
    return [
      ...standardPalette.map((color) => ({
        label: colorLabel(text, color),
        event: colorFormat(mark, color),
      })),
      { label: text("colors/no-color", "No color"), event: colorFormat(mark) },
    ];
  },
});

handle(":commands.step/text-colors", ({ text }, { "step-info": info, mark }) => ({
  dispatch: [openStep({ ...stepWords(text, info), name: ":text-colors", params: mark })],
}));

const snapshotIndexOf = (state: State) => {
  const draftId = topicDraftId(state.topic);
  return draftId && lookup(state.snapshots?.drafts, draftId);
};

definePaletteStep(":snapshots", {
  isLoading: (state) => !snapshotIndexOf(state)?.["by-id"] && !snapshotIndexOf(state)?.["remote/error"],
  choices: ({ state }) =>
    newestFirst(snapshotIndexOf(state)?.["by-id"]).map((snapshot) => ({
      label: snapshotName(snapshot),
      icon: ":ui/timer",
      event: event(":transition", { topic: topic(":snapshots", snapshot.id, snapshot["draft-id"]) }),
    })),
});

handle(":commands.step/open-snapshot", ({ state, text }, { "step-info": info }) => {
  const draftId = topicDraftId(state.topic);
  if (!draftId) return;
  return {
    dispatch: [
      openStep({ ...stepWords(text, info), name: ":snapshots" }),
      fetchIndex(draftId, { "on-error": failed }),
    ],
  };
});

definePaletteStep(":knowledge-base", {
  isSearched: true,
  choices: ({ state }) =>
    findArticles(paletteQuery(state), state.edit?.["support/articles"] ?? []).map(({ title, href }) => ({
      label: title,
      event: event(":open-link", { href, target: "_blank" }),
    })),
});

handle(":commands.step/search-in-knowledge-base", ({ state, text }, { "step-info": info, typed }) => {
  const open = openStep({ ...stepWords(text, info), name: ":knowledge-base" }, typed);
  if (state.edit?.["support/articles"]?.length) return { dispatch: [open] };
  const then = event(":support/set-knowledge-base", { "continue-event": loading(false) });
  return {
    "dispatch-after": [open, loading(true)],
    mutate: [{ action: action(":support/knowledge-base"), then, "on-error": failed }],
  };
});
