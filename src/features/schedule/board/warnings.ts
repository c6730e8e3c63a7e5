import type { App } from "@client/core/views/view";
import type { Derived } from "@model/schedule/derivation/result";
import type { Scene } from "@model/schedule/row-values";
import { typedShootDuration } from "@model/schedule/values";
import type { Warning } from "./cells";

type Text = App["text"];

function unavailable(text: Text, { "unavailable-resource-ids": ids = [] }: Derived): Warning | undefined {
  if (ids.length === 0) return undefined;
  const message =
    ids.length === 1
      ? text("schedule/one-unavailable", "One resource is unavailable.")
      : text("schedule/some-unavailable", "%1 resources are unavailable.", [ids.length]);
  return { message, ids };
}

/** Who can't come is told along with a lack of time: a call sheet calls them all the same. */
function withUnavailable(text: Text, derived: Derived, warning: Warning): Warning {
  const more = unavailable(text, derived);
  return more ? { ...warning, message: `${warning.message} ${more.message}`, ids: more.ids! } : warning;
}

export const dayWarning = (text: Text, day: Derived): Warning | undefined =>
  day["overscheduled?"]
    ? withUnavailable(text, day, {
        message: text("schedule/overscheduled", "This day is overscheduled."),
        isError: true,
      })
    : unavailable(text, day);

export function stripWarning(text: Text, { sheet, strip, derived }: Scene): Warning | undefined {
  const basis = typedShootDuration(sheet, strip)
    ? ""
    : text("schedule/by-estimate", " (based on estimated time)");
  if (derived["too-large?"])
    return withUnavailable(text, derived, {
      message: `${text("schedule/too-large", "There's no day that can fit this strip")}${basis}.`,
      isError: true,
    });
  if (derived["unschedulable-resources?"])
    return {
      message: text("schedule/unschedulable", "No days available that could accommodate all resources."),
      isError: true,
    };
  if (derived["wont-fit?"])
    return withUnavailable(text, derived, {
      message: `${text("schedule/wont-fit", "This strip can't fit in the day")}${basis}.`,
    });
  return unavailable(text, derived);
}
