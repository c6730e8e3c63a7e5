import { event, handle } from "@client/core/loop/events";
import { setAt } from "@client/core/state/set-at";
import type { ParagraphId } from "@model/document/rich-text";

declare module "@client/core/loop/events" {
  interface Events {
    /** Gives paragraphs these classes in this window, or takes them away. */
    ":paragraphs/set-class": {
      readonly class: readonly string[];
      readonly "paragraph-ids": readonly ParagraphId[];
      readonly "remove?"?: boolean;
    };
  }
}

handle(":paragraphs/set-class", (_, { class: names, "paragraph-ids": ids, "remove?": removes }) => ({
  "apply-ops": ids.map((id) =>
    setAt([":edit", ":paragraphs", id, ":extra-class"], removes ? null : names.join(" ")),
  ),
}));

handle(":paragraphs/flash-class", (_, { "delay-ms": delay = 500, ...flash }) => ({
  dispatch: [
    event(":paragraphs/set-class", flash),
    { event: event(":paragraphs/set-class", { ...flash, "remove?": true }), "delay-ms": delay },
  ],
}));
