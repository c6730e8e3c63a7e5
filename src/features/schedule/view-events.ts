// What loading and editing a schedule tell its views.

import type { Keyword } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import type { ViewMode } from "./state";

declare module "@client/core/loop/events" {
  interface Events {
    ":schedule/select-row": { readonly "row-id": ParagraphId | null; readonly column?: Keyword };
    ":schedule.views/set-active": { readonly mode: ViewMode; readonly id?: ParagraphId | null };
  }
}
