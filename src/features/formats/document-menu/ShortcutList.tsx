/*
 * Opens and closes a dialog that lists the keyboard shortcuts. The handler of `:keyboard/toggle`
 * gathers the groups and hands them to the main modal as `info`; the component only draws what it
 * finds there. A click inside the dialog sends the same event, which then closes it.
 */
import { event, handle } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { useApp, useQuery } from "@client/core/views/view";
import { ShortcutKeys } from "@client/ui/displays/ShortcutKeys";
import type { KeyChord } from "@client/ui/inputs/key-chord";
import { mainModalContent } from "@client/ui/overlays/MainModal";
import { shortcutList } from "@features/commands/applicable-commands";
import type { CommandEntry } from "@features/commands/command-entry";
import { keyCaptions } from "@features/commands/shortcut-query";

type Line = { readonly label: string; readonly chord: KeyChord | undefined };
type Group = { readonly name: string; readonly lines: readonly Line[] };

/**
 * Opening, closing, the check for being shown and the registration at the end must all use this
 * one name.
 */
const component = ":keyboard-shortcuts";

/** Those with keys first. */
function linesOf(entries: readonly CommandEntry[]): readonly Line[] {
  // Only the first description becomes the label, and a command without one is left out.
  const lines = entries.flatMap((entry) =>
    entry.descs?.[0] ? [{ label: entry.descs[0], chord: keyCaptions(entry) }] : [],
  );
  // Two filters rather than a sort: within both halves the commands keep their order.
  return [...lines.filter(({ chord }) => chord), ...lines.filter(({ chord }) => !chord)];
}

const isShown = (state: State): boolean => state["desk/state"]?.["main-modal"]?.component === component;

// What applies is asked before the dialog opens, as it takes the keys from everything else.
handle(":keyboard/toggle", (context) => {
  // Asks for this dialog by name, so another one in the main modal doesn't count as shown, and the
  // event goes on to open the list.
  if (isShown(context.state)) return { dispatch: [event(":main-modal/close", { component })] };
  // Groups left without lines are dropped, so that no heading stands alone.
  const groups: readonly Group[] = shortcutList(context)
    .map(({ name, entries }) => ({ name, lines: linesOf(entries) }))
    .filter(({ lines }) => lines.length > 0);
  return { dispatch: [event(":main-modal/open", { component, info: { groups }, "shadow?": true })] };
});

function ShortcutList() {
  // `info` and `groups` may be missing; then only the title is drawn.
  const { dispatch, text } = useApp();
  // Safe: the handler above has put it there.
  const info = useQuery(":main-modal")?.info as { readonly groups?: readonly Group[] } | undefined;
  return (
    // biome-ignore lint/a11y: Escape closes it too
    <div className="dialog-card shortcut-list" onClick={() => dispatch(event(":keyboard/toggle"))}>
      <h2 id="ui-prompt-title" className="dialog-title is-bold">
        {text("commands/Keyboard shortcuts", "Keyboard shortcuts")}
      </h2>
      <div className="shortcut-groups">
        {info?.groups?.map(({ name, lines }) => (
          <section key={name}>
            <h3>{text(`commands/${name}`, name)}</h3>
            {lines.map(({ label, chord }, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: two commands may have one name
              <p key={index}>
                {label}
                {chord && <ShortcutKeys chord={chord} />}
              </p>
            ))}
          </section>
        ))}
      </div>
    </div>
  );
}

mainModalContent(component, ShortcutList);
