/*
 * Decides when the release notes open by themselves and when they count as seen. A change of
 * `:topic` and the start of the component both dispatch `:releases/offer`, which checks the
 * conditions and passes on to `:desk/show-release-notes`. That opens the modal and stores the time
 * of the newest note. The queries and the handlers use the same two functions of release-notes.ts,
 * so the list, the count and the offer agree.
 */
import { component } from "@client/core/loop/components";
import { event, handle } from "@client/core/loop/events";
import { afterChangesOf } from "@client/core/loop/path-watchers";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { query, question } from "@client/core/views/queries";
import { getIn } from "@model/data";
import type { ReleaseNote } from "./release-note";
import { unseenReleaseNoteCount, visibleReleaseNotes } from "./release-notes";

declare module "@client/core/loop/components" {
  interface Components {
    readonly ":release-notes": true;
  }
}

declare module "@features/desk/desk-state" {
  interface DeskState {
    /** The list comes by itself only once, whatever becomes of the note that it was seen. */
    readonly "release-notes-offered?"?: boolean;
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":visible-release-notes": () => readonly ReleaseNote[];
    ":unseen-release-note-count": () => number | undefined;
    ":settings/do-not-show-releases?": () => boolean | undefined;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    ":desk/show-release-notes": null;
    /** Shows them after an update, to whoever is at the desk and wants that. */
    ":releases/offer": null;
  }
}

const settingsPath = [":current-account", ":settings", ":release-notes"] as const;
/**
 * Read by the query behind the checkbox and by the offer, so both follow one setting.
 */
const doNotShow = [...settingsPath, ":do-not-show?"] as const;

/**
 * Rebuilds just as much of the state as the note functions need, so that they can run inside a
 * query. When they come to read another part of the state, it has to be added here and to
 * `inputs`.
 */
const stateOf = (account: State["current-account"], info: State["env-info"]): State => ({
  ...(account ? { "current-account": account } : {}),
  ...(info ? { "env-info": info } : {}),
});
/**
 * In the order of the parameters of `stateOf`, into which `derive` spreads them.
 */
const inputs = [question(":current-account"), question(":env-info")] as const;

query(":visible-release-notes", () => ({
  inputs,
  derive: (...given: Parameters<typeof stateOf>) => visibleReleaseNotes(stateOf(...given)),
}));
query(":unseen-release-note-count", () => ({
  inputs,
  derive: (...given: Parameters<typeof stateOf>) => unseenReleaseNoteCount(stateOf(...given)),
}));
query(":settings/do-not-show-releases?", () => doNotShow);

handle(":desk/show-release-notes", ({ state }) => {
  // The first is the newest, as the list is kept in that order. Its time is stored only if
  // something was unseen; without an account the count is undefined and nothing is written.
  const newest = visibleReleaseNotes(state)[0];
  return {
    dispatch: [
      event(":main-modal/open", { component: ":whats-new", "shadow?": true }),
      ...(newest && unseenReleaseNoteCount(state)
        ? [event(":settings/set", { p: [":release-notes", ":last-seen"], v: newest["released-on"] })]
        : []),
    ],
  };
});

/**
 * One of the three is enough to hold the list back, so that it doesn't come over something already
 * open.
 */
const isBusy = (state: State): boolean =>
  Boolean(
    state.ui?.skills?.current ||
      state["desk/state"]?.["main-modal"]?.["open?"] ||
      state.edit?.sidebar?.["support-open?"],
  );

handle(":releases/offer", ({ state }) => {
  if (state.topic?.[0] !== ":desk" || state["desk/state"]?.["release-notes-offered?"]) return;
  // Leaves without setting the flag, so a writer who is busy now gets the offer at the next change
  // of topic.
  if (getIn(state, doNotShow) || isBusy(state) || !unseenReleaseNoteCount(state)) return;
  return {
    "apply-ops": [setAt([":desk/state", ":release-notes-offered?"], true)],
    dispatch: [event(":desk/show-release-notes")],
  };
});

afterChangesOf([[":topic"]], event(":releases/offer"));
// The desk may have been there before this code.
component(":release-notes", {
  uses: [":dispatcher"],
  start(parts) {
    parts[":dispatcher"].dispatch(event(":releases/offer"));
    return true;
  },
});
