// What is open over a screen applies to what that shows: it closes with the screen, and doesn't go on with the next one.

import type { Effects } from "@client/core/loop/effects";
import { event } from "@client/core/loop/events";
import { onTopic, type Topic } from "@client/core/routes/topics";
import { isUiToggled } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { equal, type Keyword } from "@model/data";
import "./main-modal-events";

const flags = new Set<Keyword>();

/** For the flag of a dialog that isn't about the whole window. The interface state would keep it on in the next draft. */
export function closesWithScreen<Flag extends Keyword>(flag: Flag): Flag {
  flags.add(flag);
  return flag;
}

/** What was typed or chosen stays where it is. */
export const closingWithScreen = (state: State): Effects => ({
  // A spinner ends with its work.
  "dispatch-first":
    state["desk/state"]?.["main-modal"]?.component === ":spinner" ? [] : [event(":main-modal/close")],
  // The next screen begins with the interface state that these leave.
  "reset-ops": [
    ...[...flags]
      .filter((flag) => isUiToggled(state, flag))
      .map((flag) => setAt([":edit", ":ui", ":toggles", flag], false)),
    ...(state.edit?.ui?.prompt ? [setAt([":edit", ":ui", ":prompt"], null)] : []),
  ],
});

/** What is only loaded anew keeps them. Whoever has begun a review at its link goes on in it under another topic. */
const goesOn = (open: Topic | undefined, next: Topic): boolean =>
  equal(next, open) || (open?.[0] === ":reviews-pre" && next[0] === ":reviews");

for (const kind of [
  ":drafts",
  ":merge",
  ":reviews",
  ":reviews-pre",
  ":revisions",
  ":revisions/hub",
  ":snapshots",
  ":snapshots/compare",
  ":snapshots/compare-current",
] as const)
  onTopic(kind, {
    exit: (state, next) => (goesOn(state.topic, next) ? undefined : closingWithScreen(state)),
  });
