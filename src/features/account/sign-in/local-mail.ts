import type { Text } from "@client/core/views/translation";
import { appName } from "@model/product/build";

/** Where a mail is found that this service can't send: what to do, then why. */
export const localMailTexts = (text: Text): readonly [string, string] => [
  text("session/local-mail", "Look in the terminal where %1 was started.", [appName]),
  text(
    "session/local-mail-info",
    "This installation sends no email: it shows the message there, and keeps a copy in its “mails” folder. If somebody else runs it, ask them for the message.",
  ),
];
