import { appOf } from "../core/app";
import { event, handle } from "../core/events";
import { query, question } from "../core/queries";
import { testSystem } from "../core/test-system";
import { useQuery } from "../core/view";
import type { Keyword } from "../data";
import "../core/page-effects";
import "../core/query-table/window";
import type { KeyChord } from "./key-chord";
import { Modal } from "./Modal";
import { PromptModal } from "./PromptModal";
import "./client";

/**
 * The page of controls runs the real event loop, with these few answers in place of the features that stand
 * around the controls in the client.
 */
const shortcuts: Readonly<Record<Keyword, KeyChord>> = {
  ":merge": { key: "m", "mod?": true, "shift?": true },
  ":focus-mode": { key: "f", "mod?": true, "alt?": true },
  ":board": { key: "2", "mod?": true },
};

declare module "../core/queries" {
  interface Queries {
    ":controls/main-modal": () => { readonly "open?"?: boolean } | null | undefined;
  }
}

const mainModal = [":desk/state", ":main-modal"] as const;

query(":controls/main-modal", () => mainModal);
query(":commands/shortcut", (id) => ({ inputs: [], derive: () => shortcuts[id] }));

handle(":main-modal/open", (_, modal) => ({
  "apply-ops": [{ p: mainModal, set: { ...modal, "open?": true } }],
}));
handle(":main-modal/close", () => ({ "apply-ops": [{ p: mainModal, set: null }] }));
handle(":settings/set", (_, { p, v }) => ({
  "apply-ops": [{ p: [":current-account", ":settings", ...p], set: v }],
}));
for (const id of [
  ":notifications/show",
  ":selection/pointer-up",
  ":open-link",
  ":spellcheck/suggest",
] as const) {
  handle(id, ({ event: dispatched }) => console.info(...dispatched));
}

const system = testSystem({
  state: {
    "env-info": { window: { dimensions: [innerWidth, innerHeight], "narrow?": innerWidth <= 768 } },
  } as never,
  run: ["dom", "scroll-to-selector", "confetti"],
  given: { platform: { window, now: () => Date.now(), newId: () => crypto.randomUUID() } } as never,
});

export const showcaseApp = appOf(system.system);

/** The state as the controls changed it, for people who look into the console. */
Object.assign(window, { controls: { system, event, question } });

/** As the client's own frame hosts it. */
export function MainModal() {
  const modal = useQuery(":controls/main-modal");
  return (
    <Modal
      open={Boolean(modal?.["open?"])}
      zIndex={20001}
      aria-labelledby="ui-prompt-title"
      shadowEvent={event(":main-modal/close", { "shadow?": true })}
    >
      <PromptModal />
    </Modal>
  );
}
