import { event, handle } from "@client/core/loop/events";
import { styleGuideNote } from "@client/core/state/accessors";
import { definePaletteStep, openStep, stepWords } from "@client/shell/palette-steps";
import { aiEditPrompts } from "@model/ai/edit-prompts";

const name = ":commands.step/ai-edits";

definePaletteStep(name, {
  choices: ({ state, text }, params) => {
    const mode = params === ":ai.edits.mode/live" ? params : ":ai.edits.mode/branch";
    return aiEditPrompts.map(({ id, label, icon }) => {
      // The modal offers to create the missing guide.
      const lacksGuide = id === ":style-guide" && !styleGuideNote(state);
      const chosen = event(lacksGuide ? ":ai.edits/open" : ":ai.edits/start", { mode, "prompt-ids": [id] });
      return { label: text(`ai-edits/${id.slice(1)}`, label), icon, event: chosen };
    });
  },
});

handle(name, ({ text }, { mode, "step-info": info }) => ({
  dispatch: [openStep({ name, ...stepWords(text, info), params: mode })],
}));
