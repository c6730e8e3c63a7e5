import { event } from "@client/core/loop/events";
import { addEvents, followEvents, localOps } from "@client/core/loop/guards";
import "./state";

// A voice that reads on would read a text that is no longer there.
followEvents(({ state }, effects) => {
  const status = state.edit?.["table-read"]?.["play-status"];
  if (status !== ":loading" && status !== ":playing") return effects;
  return localOps(effects).some(([, params]) => !params["table-read-op?"])
    ? addEvents(effects, "dispatch", [event(":table-read/stop", { "soft?": true })])
    : effects;
});
