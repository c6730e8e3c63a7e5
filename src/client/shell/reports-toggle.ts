import { event, handle } from "@client/core/loop/events";
import { query, question } from "@client/core/views/queries";
import { getIn } from "@model/data";

declare module "@client/core/loop/events" {
  interface Events {
    /** Opens the reports in the main modal, unless `open?` is false. */
    ":reports/toggle": { readonly "open?"?: boolean; readonly tab?: Events[":reports/set-tab"]["tab"] };
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":reports/bible": (projectId: string) => unknown;
  }
}

query(":reports/bible", (projectId) => ({
  remote: question(":reports/bible", projectId),
  path: [":reports/bible", projectId],
  "max-age": Number.MAX_SAFE_INTEGER,
}));

handle(":reports/toggle", ({ state }, asked) => {
  if (asked?.["open?"] === false) return { dispatch: [event(":main-modal/close")] };
  const choice = { tab: asked?.tab };
  const isBible = Boolean(state.edit?.["bible?"]);
  const projectId =
    isBible && getIn(state, [":scripts", state.edit?.draft?.["script-id"] ?? "", ":project-id"]);
  const fetchBible = (id: string) =>
    event(":remote/fetch", {
      path: [":reports/bible", id],
      remote: question(":reports/bible", id),
      "force?": true,
    });
  return {
    dispatch: [
      event(":reports/set-tab", choice),
      event(":main-modal/open", { component: ":reports", "shadow?": true }),
      ...(typeof projectId === "string" ? [fetchBible(projectId)] : []),
    ],
  };
});
