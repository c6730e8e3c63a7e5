// An account's settings are a free map that any of its clients may have written, so every value is checked
// as it is read. The functions take what lies under `:notifications`.

import { getIn, type Path, setOf, ValueSet } from "@model/data";
import type { NotificationKind, NotificationPlace } from "./kinds";

/** Named by what is turned off: `:none` lets everything through. */
const notificationModes = [":none", ":all-but-mentions", ":custom", ":all"] as const;
export type NotificationMode = (typeof notificationModes)[number];

export type MuteLength = ":indefinite" | ":close-app" | ":one-hour";

/** Where the levels of a place keep their settings, the nearest first and the account last. */
export function levelPaths(place: NotificationPlace): readonly [Path, ...Path[]] {
  const { "draft-id": draftId, "script-id": scriptId, "project-id": projectId } = place;
  if (draftId) return [[":drafts", draftId], ...levelPaths({ ...place, "draft-id": undefined })];
  if (scriptId) return [[":scripts", scriptId], ...levelPaths({ "project-id": projectId })];
  return projectId ? [[":projects", projectId], []] : [[]];
}

/** Under which kind the settings of the place itself are kept; nothing for the account. */
export const entityKind = (place: NotificationPlace) => levelPaths(place)[0][0];

const isMode = (value: unknown): value is NotificationMode =>
  notificationModes.some((mode) => mode === value);

export const notificationMode = (settings: unknown, place: NotificationPlace): NotificationMode =>
  levelPaths(place)
    .map((level) => getIn(settings, [...level, ":disabled"]))
    .find(isMode) ?? ":none";

export function disabledKindsAt(settings: unknown, level: Path): ValueSet<unknown> | undefined {
  const kinds = getIn(settings, [...level, ":disabled-kinds"]);
  if (kinds instanceof ValueSet) return kinds;
  return Array.isArray(kinds) ? setOf(kinds) : undefined;
}

/** The nearest set decides alone, also when it is empty. */
export function isKindOn(kind: NotificationKind, settings: unknown, place: NotificationPlace): boolean {
  const disabled = levelPaths(place)
    .map((level) => disabledKindsAt(settings, level))
    .find((kinds) => kinds !== undefined);
  return !disabled?.has(kind);
}

/** `isAnswer`: a reply in a thread in which the receiver has written. */
export function wantsNotification(
  kind: NotificationKind,
  settings: unknown,
  place: NotificationPlace,
  isAnswer: boolean,
): boolean {
  switch (notificationMode(settings, place)) {
    case ":none":
      return true;
    case ":all-but-mentions":
      return kind === "comment-mention" || isAnswer;
    case ":custom":
      return isKindOn(kind, settings, place);
    case ":all":
      return false;
  }
}

export const wantsMails = (settings: unknown): boolean => getIn(settings, [":emails", ":unseen"]) === true;

export const muteLength = (settings: unknown): unknown => getIn(settings, [":mute", ":until"]);

export function isMuted(settings: unknown, now: number): boolean {
  const end = getIn(settings, [":mute", ":expires-at"]);
  return Boolean(muteLength(settings)) && (!(end instanceof Date) || end.getTime() > now);
}
