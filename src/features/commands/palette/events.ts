import { effect } from "@client/core/loop/effects";
import { event, type HandlerContext, handle } from "@client/core/loop/events";
import { refreshDesk } from "@client/core/records/desk-records";
import { isUiToggled } from "@client/core/state/accessors";
import { setKeysAt } from "@client/core/state/set-at";
import { comingBack } from "@client/core/window/keyboard-back";
import { eventsOf } from "../command-entry";
import { paletteResults, withLastUsed } from "./results";
import { PALETTE_FLAG, PALETTE_ID, type PaletteState, paletteQuery } from "./state";

declare module "@client/core/loop/events" {
  interface Events {
    ":commands.palette/set-query": { readonly query: string };
    /** Leaves the step for the list of commands. */
    ":commands.palette/reset": null;
    ":commands.palette/select": { readonly idx: number };
    /** Researches what is typed. */
    ":commands.palette/research": null;
  }
}

declare module "@client/core/loop/effects" {
  interface Effects {
    readonly "palette/dialog"?: ":open" | ":closed";
  }
}

// The view would close the dialog only after the entry's events, which need the keyboard back in the text. The
// browser returns it to where it was; the recorded caret has stayed all along.
effect("palette/dialog", (wanted, { platform }) => {
  const dialog = platform.window.document.querySelector<HTMLDialogElement>(`dialog#${PALETTE_ID}`);
  if (wanted === ":closed") comingBack(() => dialog?.close());
  else if (dialog && !dialog.open) dialog.showModal();
});

const paletteOps = (changes: PaletteState) => setKeysAt([":commands"], changes);

handle(":commands.palette/open", (_, payload) => ({
  "apply-ops": paletteOps({
    query: payload?.["input-string"] ?? "",
    selected: 0,
    step: payload?.step ?? null,
    "loading?": false,
  }),
  "palette/dialog": ":open",
  "dispatch-after": [event(":ui/toggle-on", { flag: PALETTE_FLAG })],
  // A window that was opened on a draft doesn't know the other scripts yet.
  dispatch: [refreshDesk],
  metrics: [["cmd-k"]],
}));

handle(":commands.palette/close", ({ state }) =>
  isUiToggled(state, PALETTE_FLAG)
    ? { "palette/dialog": ":closed", "dispatch-after": [event(":ui/toggle-off", { flag: PALETTE_FLAG })] }
    : undefined,
);

handle(":commands.palette/set-query", (_, { query }) => ({
  "apply-ops": paletteOps({ query, selected: 0 }),
}));

handle(":commands.palette/reset", () => ({
  "apply-ops": paletteOps({ query: "", selected: 0, step: null, "loading?": false }),
}));

handle(":commands.palette/select", (_, { idx }) => ({ "apply-ops": paletteOps({ selected: idx }) }));

const move = (by: number) => (context: HandlerContext) => {
  const { length } = paletteResults(context);
  const selected = context.state.commands?.selected ?? 0;
  return length === 0
    ? undefined
    : { "apply-ops": paletteOps({ selected: (selected + by + length) % length }) };
};

handle(":commands.palette/previous", move(-1));
handle(":commands.palette/next", move(1));

handle(":commands.palette/run-index", (context, { idx }) => {
  const row = paletteResults(context)[idx];
  const close = event(":commands.palette/close");
  if (!row) return { dispatch: [close] };
  // The titles in the other rows are the writer's own words.
  const isCommand = !context.state.commands?.step && !row.descs[0]?.includes("'");
  return {
    ...(isCommand && { "apply-ops": paletteOps({ recent: withLastUsed(context.state, row) }) }),
    metrics: [["cmd-k-run", isCommand ? { desc: row.descs[0] } : {}]],
    // A title that gets the keyboard back says so by an event, which must not undo where the entry leads.
    "dispatch-first": [close],
    dispatch: eventsOf(context.state, row),
  };
});

handle(":commands.palette/research", ({ state }) => ({
  "dispatch-first": [event(":commands.palette/close")],
  dispatch: [event(":research/quick-start", { question: paletteQuery(state) })],
}));

handle(":commands/run-selected", ({ state }) => ({
  "dispatch-after": [event(":commands.palette/run-index", { idx: state.commands?.selected ?? 0 })],
}));
