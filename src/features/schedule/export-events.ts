// The papers that the schedule's lists and inspectors lead to.
import type { Keyword } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";

type OfDay = { readonly "day-id"?: ParagraphId | null };

declare module "@client/core/loop/events" {
  interface Events {
    ":schedule.call-sheet/open-modal": OfDay & { readonly "oneliner?"?: boolean };
    ":schedule/open-export-modal": OfDay & { readonly tab?: Keyword };
  }
}
