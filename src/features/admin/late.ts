import { event, handle } from "@client/core/loop/events";
import { placeView } from "@client/shell/places";
import { orderParagraphs } from "@model/document/paragraph";
import { CompareView } from "./CompareView";

declare module "@client/core/loop/events" {
  interface Events {
    ":admin/set-doc": { readonly base?: string; readonly master?: string; readonly head?: string };
    ":admin/compare": null;
    /** Turns the line breaks inside the open text's paragraphs into blanks. */
    ":admin/scrub-nls": null;
  }
}

placeView("compare", CompareView);

handle(":admin/set-doc", (_, texts) => ({
  "apply-ops": Object.entries(texts).map(([name, set]) => ({
    p: [":admin", ":compare-docs", `:${name}`],
    set,
  })),
}));

handle(":admin/compare", () => undefined);

handle(":admin/scrub-nls", ({ state }) => ({
  dispatch: orderParagraphs(state).flatMap(({ id, content }) => {
    const change = [...(content?.t ?? "").matchAll(/\n/g)].flatMap(({ index: p }) => [
      { p, d: "\n" },
      { p, i: " " },
    ]);
    return change.length > 0 ? [event(":change-content", { "paragraph-id": id, change })] : [];
  }),
}));
