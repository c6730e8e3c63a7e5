// For developers: the stored text of a day's template.
import { event, handle } from "@client/core/loop/events";
import { uiSetting } from "@client/core/state/accessors";
import { daysWithCallSheets } from "@model/call-sheets/data";
import { fileTitle } from "@model/files/export-form";
import { knownTemplate } from "../editor/fetching";
import { freshSource } from "../queries";
import { warning } from "../state";

const CHOICE = ":dev/fetch-call-sheet-template";

declare module "@client/core/loop/events" {
  interface Events {
    ":dev/fetch-call-sheet-template": null;
    ":dev/download-call-sheet-template": null;
    ":dev/save-call-sheet-template": { readonly "template-id": string };
  }
}

handle(":dev/fetch-call-sheet-template", ({ state }) => {
  const items = daysWithCallSheets(freshSource(state)).map(
    ([label, day]) => [label, day["call-sheet-template-id"]] as const,
  );
  const prompt =
    items.length === 0
      ? event(":ui.prompt/open", {
          message: "No call sheet templates found",
          info: "This document has no schedule days with attached call sheet templates.",
          "no-cancel?": true,
          buttons: [{ label: "OK", "primary-button?": true }],
        })
      : event(":ui.prompt/open", {
          message: "Fetch call sheet template",
          select: { items, "none-label": "Select day...", "disallow-blank?": true },
          "value-key": CHOICE,
          "default-value": items[0]?.[1],
          "ok-label": "Download",
          then: event(":dev/download-call-sheet-template"),
        });
  return { dispatch: [prompt] };
});

handle(":dev/download-call-sheet-template", ({ state }) => {
  const chosen = { "template-id": String(uiSetting(state, CHOICE)) };
  return {
    dispatch: [
      event(":schedule.call-sheet/gather", {
        ...chosen,
        then: event(":dev/save-call-sheet-template", chosen),
      }),
    ],
  };
});

handle(":dev/save-call-sheet-template", ({ state }, { "template-id": id }) => {
  const info = knownTemplate(state, id);
  if (!info) return { dispatch: [warning("The template couldn't be loaded.")] };
  return {
    dispatch: [
      event(":scripts/save-body", {
        title: fileTitle(info.title),
        ext: "json",
        format: ":json",
        body: info.template,
      }),
    ],
  };
});
