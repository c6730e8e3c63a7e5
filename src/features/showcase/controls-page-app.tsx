/*
 * Builds the app behind the page of controls. Sample queries and handlers are registered first,
 * then a system is made with a small starting state, and the exported app is made from that
 * system. Controls read the samples through the usual queries, and their events end in a list of
 * things done, in the settings or in the console. All this happens on import and reads
 * `navigator`, `location` and `window`, so the module needs a browser.
 */
import { event, handle } from "@client/core/loop/events";
import { environmentInfo } from "@client/core/start/environment";
import { testSystem } from "@client/core/test-system";
import { appOf } from "@client/core/views/app";
import { type QueryId, query, question } from "@client/core/views/queries";
import { dict, dictById, getIn, type Keyword } from "@model/data";
import "@client/core/window/page-effects";
import "@client/core/views/query-table/window";
import "@client/core/views/system-queries";
import type { KeyChord } from "@client/ui/inputs/key-chord";
import { accounts, beats, card, collaborators, contacts, groups, notes } from "./samples/records";
import { did } from "./samples/Sample";
import "@client/ui/client";

/**
 * The page of controls runs the real event loop, with these few answers in place of the features that stand
 * around the controls in the client.
 */
const shortcuts: Readonly<Record<Keyword, KeyChord>> = {
  ":merge": { key: "m", "mod?": true, "shift?": true },
  ":focus-mode": { key: "f", "mod?": true, "alt?": true },
  ":board": { key: "2", "mod?": true },
};

declare module "@client/core/views/queries" {
  interface Queries {
    ":controls/done": () => readonly string[] | undefined;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    ":controls/did": { readonly what: string };
    ":controls/scroll": { readonly id: string; readonly index: number };
  }
}

/**
 * One path for both the query and the handler below, so that they can't drift apart.
 */
const done = [":ui", ":controls-done"];
query(":controls/done", () => done);
// Appends to a new array, oldest first; before the first entry the path is empty and counts as an
// empty list.
handle(":controls/did", ({ state }, { what }) => ({
  "apply-ops": [{ p: done, set: [...((getIn(state, done) ?? []) as readonly string[]), what] }],
}));

const idsOf = (records: readonly { readonly id: string }[]) => records.map(({ id }) => id);
/**
 * Takes the records first and returns the lookup by id, which fits straight into `answers`. An
 * unknown id gives undefined.
 */
const among =
  <Known extends { readonly id: string }>(records: readonly Known[]) =>
  (id: string) =>
    records.find((record) => record.id === id);

/**
 * The keys are checked against the known queries, but the answers are only `unknown`, so the
 * compiler won't notice a sample of the wrong shape.
 */
const answers: { readonly [Id in QueryId]?: (subject: string) => unknown } = {
  ":current-account": () => accounts[0],
  ":current-account/contacts": () => ({ "contact-ids": idsOf(accounts.slice(1)) }),
  ":account-info": among(accounts),
  ":collab/account": (id) => ({ info: among(accounts)(id) }),
  ":project/current-id": () => "saltmarsh",
  ":contacts/index": () => ({ "contact-ids": idsOf(contacts) }),
  ":contacts/info": among(contacts),
  ":contact-groups/index": () => ({ "group-ids": idsOf(groups) }),
  ":contact-groups/info": among(groups),
  ":notes/ids": () => idsOf(notes),
  ":outline/beat-order": () => idsOf(beats),
  ":paragraph-raw": among([...notes, ...beats, card]),
  ":edited-script-id": () => "sample",
  ":collaborators/all": () => dictById(collaborators),
  ":topic": () => undefined,
  ":sidebar-left": () => undefined,
  ":left-gutter": () => undefined,
  ":view-format/gutter-left": () => undefined,
  ":plumetta?": () => location.hash.includes("plumetta"),
  ":ui/spinner": () => ({ title: "Importing Low Water" }),
};
// With no inputs an answer doesn't depend on the state, so no event on this page changes it.
for (const [id, answer] of Object.entries(answers)) {
  // Safe: each gives as much of its query's answer as the controls read.
  query(id as ":account-info", (subject) => ({ inputs: [], derive: () => answer(subject) as never }));
}

// An id that isn't in the table gives undefined, hence no shortcut.
query(":commands/shortcut", (id) => ({ inputs: [], derive: () => shortcuts[id] }));

// `p` is a path within the settings: ["a", "b"] is written to ":current-account", ":settings",
// "a", "b". The sample account that answers the query is not touched.
handle(":settings/set", (_, { p, v }) => ({
  "apply-ops": [{ p: [":current-account", ":settings", ...p], set: v }],
}));
handle(":cards/set-character-pic", (_, picture) => ({ dispatch: [did(`Main ${picture["image-id"]}`)] }));
handle(":cards/remove-character-pic", (_, picture) => ({
  dispatch: [did(`Removed ${picture["image-id"]}`)],
}));
// The payload already has the shape of the effect, an id and an index, and passes through as it
// is.
handle(":controls/scroll", (_, row) => ({ "scroll-to-index": row }));
// These have no counterpart on this page; they are printed with their payload, so one can see that
// the control sent them.
for (const id of [":selection/end", ":open-link", ":spellcheck/suggest"] as const) {
  handle(id, ({ event: dispatched }) => console.info(...dispatched));
}

/**
 * Uses the system made for tests, but gives it the real window, clock and random ids, and names
 * the effects to be carried out. The starting size is measured here: a width of 768 counts as
 * narrow, 769 doesn't.
 */
const system = testSystem({
  state: {
    edit: { ui: { settings: dict([[":spinner-message", "Reading the scenes"]]) } },
    "env-info": {
      ...environmentInfo(navigator.userAgent),
      window: { dimensions: [innerWidth, innerHeight], "narrow?": innerWidth <= 768 },
    },
  } as never,
  run: ["dom", "focus-field", "scroll-to-selector", "confetti", "virtuoso/register", "scroll-to-index"],
  given: { platform: { window, now: () => Date.now(), newId: () => crypto.randomUUID() } } as never,
});

export const showcaseApp = appOf(system.system);

/** The state as the controls changed it, for people who look into the console. */
Object.assign(window, { controls: { system, event, question } });
