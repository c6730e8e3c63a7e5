import type { ParagraphId } from "../document/rich-text";
import type { FieldSelection } from "../richtext/commands";
import type { KeyDescriptor } from "../richtext/key-descriptor";

declare module "../core/events" {
  interface Events {
    /** The command is what the function given to `matchShortcutsWith` found. */
    ":keyboard/run-command": KeyDescriptor & { readonly command: object };
    /** Control, Meta or Shift was released. */
    ":keyboard/keyup": KeyDescriptor;
    ":commands.palette/open": {
      readonly context?: { readonly "paragraph-id"?: ParagraphId; readonly selection?: FieldSelection };
    };
  }
}
