/*
 * Filters the release notes for a writer and counts the unseen ones, both from the state passed
 * in, with lists that tests can replace.
 */
import { signedInAccount } from "@client/core/state/account";
import { isFeatureEnabled } from "@client/core/state/feature-flags";
import type { State } from "@client/core/state/state";
import { getIn } from "@model/data";
import { flavourId } from "@model/product/build";
import { releaseNotes } from "./entries";
import type { ReleaseNote } from "./release-note";

/**
 * Done once on loading, since the product doesn't change while the program runs.
 */
const ofThisProduct = releaseNotes.filter(({ apps }) => !apps || apps.includes(flavourId));

/** What this writer may see, the newest first. */
export function visibleReleaseNotes(state: State, notes = ofThisProduct): readonly ReleaseNote[] {
  const platform = state["env-info"]?.platform;
  return notes.filter(
    (note) =>
      !note["wip?"] &&
      !(platform && note["exclude-platforms"]?.includes(platform)) &&
      (!note["feature-flag"] || isFeatureEnabled(state, note["feature-flag"])),
  );
}

/**
 * An invalid Date is refused too: its NaN would pass `??` and make every comparison false.
 */
const timeOf = (value: unknown): number | undefined =>
  value instanceof Date && !Number.isNaN(value.getTime()) ? value.getTime() : undefined;

/** How many of them are new to this writer; undefined when nobody is signed in. */
export function unseenReleaseNoteCount(state: State, notes = ofThisProduct): number | undefined {
  const account = signedInAccount(state);
  if (!account) return undefined;
  const lastSeen = timeOf(getIn(account, [":settings", ":release-notes", ":last-seen"]));
  // The last look, else the confirmation of the account, else now, which makes nothing new. A new
  // account thus isn't shown releases from before it existed.
  const since = lastSeen ?? timeOf(getIn(account, [":confirmed-at"])) ?? Date.now();
  return visibleReleaseNotes(state, notes).filter(
    (note) => !note["unpublished?"] && !note["not-featured?"] && note["released-on"].getTime() > since,
  ).length;
}
