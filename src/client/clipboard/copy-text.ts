import { effect } from "@client/core/loop/effects";
import { handle } from "@client/core/loop/events";
import { copyText } from "@client/ui/buttons/CopyLinkButton";

declare module "@client/core/loop/events" {
  interface Events {
    /** Puts a plain text on the system's clipboard. */
    ":clipboard/copy": { readonly text: string };
  }
}

handle(":clipboard/copy", (_, { text }) => ({ "clipboard/copy": text }));

declare module "@client/core/loop/effects" {
  interface Effects {
    readonly "clipboard/copy"?: string;
  }
}

effect("clipboard/copy", (text) => void copyText(text));
