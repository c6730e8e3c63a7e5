/*
 * Registers, on import, two followers that add dispatches once an event has been handled: one
 * moves a running tour on, the other acquires skills. `awardSkill` fills the map that the second
 * one reads.
 */
import { event } from "@client/core/loop/events";
import { addEvents, followEvents } from "@client/core/loop/guards";
import { getIn, type Keyword, ValueSet } from "@model/data";

followEvents(({ state, event: handled }, effects) => {
  const awaited = getIn(state, [":ui", ":skills", ":current", ":step", ":event", 0]);
  // Only the ids are compared here; the whole event goes along to `:skills/next-step`.
  return awaited === handled[0]
    ? addEvents(effects, "dispatch", [event(":skills/next-step", { event: handled })])
    : effects;
});

const skillsByEvent = new Map<Keyword, Set<Keyword>>();

/** Whoever handles this event has shown the skill. */
export function awardSkill(eventId: Keyword, skill: Keyword): void {
  // One event may prove several skills, and naming the same pair twice changes nothing.
  skillsByEvent.set(eventId, (skillsByEvent.get(eventId) ?? new Set()).add(skill));
}

followEvents(({ state, event: handled }, effects) => {
  const skills = skillsByEvent.get(handled[0]);
  if (!skills) return effects;
  const acquired = getIn(state, [":current-account", ":settings", ":skills", ":acquired"]);
  const has = (skill: Keyword) => acquired instanceof ValueSet && acquired.has(skill);
  // Skills that the account already has are left out, so repeating an event doesn't acquire them
  // again.
  const added = [...skills].filter((skill) => !has(skill));
  return addEvents(
    effects,
    "dispatch",
    added.map((skill) => event(":skills/acquire", { "skill-id": skill })),
  );
});
