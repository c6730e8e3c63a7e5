/*
 * Builds the mails about an account's address and password as plain values and leaves the sending
 * to the caller. Each function gets its wording from `textFor`, so the account's settings decide
 * the language, and puts its parts together with `paragraphs`.
 */
import { appName } from "@model/product/build";
import type { Mail } from "@service/outside/mail";
import type { Service } from "@service/start";
import { textFor } from "./language";
import type { Account } from "./records";

/**
 * Only separate arguments get an empty line between them. A link or phrase that belongs to the
 * sentence above it is joined to it with a single line break inside one argument.
 */
const paragraphs = (...texts: readonly string[]): string => texts.join("\n\n");

/**
 * The phrase stands in the mail twice, in the link and alone for typing. It enters the address
 * unescaped, so it may hold only characters that a path can carry, as words joined by hyphens do.
 */
export function confirmationMail(service: Service, account: Account, phrase: string): Mail {
  const text = textFor(account);
  const link = text("mails/confirm-link", "Open this link to confirm your email address:");
  return {
    to: account.email,
    subject: text("mails/confirm", "Confirm your email address for %1", [appName]),
    text: paragraphs(
      text("mails/welcome", "Welcome to %1!", [appName]),
      `${link}\n${service.url}/welcome/${phrase}`,
      `${text("mails/confirm-phrase", "Or type these words where %1 asks for the token:", [appName])}\n${phrase}`,
      text("mails/not-signed-up", "If you didn't sign up, you can ignore this message."),
    ),
  };
}

/**
 * The hour is part of the wording, so it must be changed together with the `lasts-ms` that
 * `mailPasswordReset` gives the token.
 */
export function passwordResetMail(service: Service, account: Account, token: string): Mail {
  const text = textFor(account);
  const link = text("mails/reset-link", "Open this link within one hour to choose a new password:");
  return {
    to: account.email,
    subject: text("mails/reset", "Choose a new password for %1", [appName]),
    text: paragraphs(
      `${link}\n${service.url}/password-reset/${token}`,
      text(
        "mails/reset-ignored",
        "If you didn't ask for this, you can ignore this message. Your password stays as it is.",
      ),
    ),
  };
}

/** `to` is the old address or the new one, each with its own phrase. */
export function emailChangeMail(account: Account, to: string, newEmail: string, phrase: string): Mail {
  // The account's language is used for both addresses, even for a new one that isn't the account's
  // yet.
  const text = textFor(account);
  const way = text(
    "mails/change-address-phrase",
    "To confirm it, type these words where %1 asks for the code of this address:",
    [appName],
  );
  return {
    to,
    subject: text("mails/change-address", "Confirm the change of your email address for %1", [appName]),
    text: paragraphs(
      text(
        "mails/change-address-info",
        "Somebody asked to change the email address of your %1 account to %2.",
        [appName, newEmail],
      ),
      `${way}\n${phrase}`,
      text("mails/change-address-ignored", "If it wasn't you, sign in and change your password."),
    ),
  };
}
