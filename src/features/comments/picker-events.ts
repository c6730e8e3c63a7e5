import type { Path } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";

// Each opens a picker; the choice comes back to the input as a command that inserts the reference.
declare module "@client/core/loop/events" {
  interface Events {
    ":comments/start-mention": {
      readonly "comment-path": Path;
      readonly offset: number;
      readonly "edit?"?: boolean;
    };
    ":comments/start-tag": { readonly "comment-path": Path; readonly offset: number };
    ":container-ref/open-picker": { readonly "paragraph-id": ParagraphId; readonly offset: number };
  }
}
