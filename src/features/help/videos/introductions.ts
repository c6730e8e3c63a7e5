import { type AppEvent, event } from "@client/core/loop/events";
import { isDocumentFlavour } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import { getIn } from "@model/data";

/** Writers of documents get the video about a view, made for what they write, until they have watched it. */
export function introductionTo(view: "outline" | "research", state: State): AppEvent | undefined {
  const settings = state["current-account"]?.settings;
  const vertical = getIn(settings, [":onboarding", ":vertical"]);
  if (!isDocumentFlavour(state) || (vertical !== ":academic" && vertical !== ":creative")) return undefined;
  const id = `${vertical}-${view}` as const;
  return getIn(settings, [":videos", ":watched", id])
    ? undefined
    : event(":videos/open", { id, "confirm-close?": true });
}
