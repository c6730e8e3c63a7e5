/*
 * Answers from the state alone whether drafts may be written and whether the main one is open, and
 * builds the warning that handlers return as their effects.
 */
import type { Effects } from "@client/core/loop/effects";
import { event } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";

export const warning = (message: string): Effects => ({
  dispatch: [event(":notifications/show", { kind: ":warn", message })],
});

export const mayWrite = (state: State): boolean =>
  state.topic?.[0] === ":drafts" && !state.edit?.["readonly?"];

export const isMainDraft = (state: State): boolean => Boolean(state.edit?.draft?.master);
