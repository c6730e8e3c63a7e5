import { spawn } from "node:child_process";
import { randomUUID } from "node:crypto";
import { mkdir, rename, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Settings } from "@service/settings";

export type Mail = {
  readonly to: string;
  readonly subject: string;
  readonly text: string;
  /** Who gets the answer, when it isn't the service. */
  readonly replyTo?: string | undefined;
};

export type MailTransport = (mail: Mail) => Promise<void>;

/** Line breaks in a header would let its writer add further ones. */
const header = (text: string): string => {
  const line = text.replace(/[\r\n\0]+/g, " ");
  return /^[\x20-\x7e]*$/.test(line) ? line : `=?UTF-8?B?${Buffer.from(line).toString("base64")}?=`;
};

const messageOf = (mail: Mail, from: string, now: Date): string =>
  [
    `From: ${header(from)}`,
    `To: ${header(mail.to)}`,
    ...(mail.replyTo ? [`Reply-To: ${header(mail.replyTo)}`] : []),
    `Subject: ${header(mail.subject)}`,
    `Date: ${now.toUTCString().replace("GMT", "+0000")}`,
    `Message-ID: <${randomUUID()}@${from.split("@")[1] ?? "localhost"}>`,
    "MIME-Version: 1.0",
    "Content-Type: text/plain; charset=utf-8",
    "Content-Transfer-Encoding: 8bit",
    "",
    mail.text,
    "",
  ].join("\n");

export const mailFolder = (settings: Settings): string => join(settings.dataDir, "mails");

/** Mails quote what people typed, which must not reach a terminal as its commands. */
const forTerminal = ({ to, subject, text }: Mail): string =>
  `\nMail to ${to}: ${subject}\n\n${text}\n`.replace(/[^\P{Cc}\n]/gu, "").replace(/\n(?=.)/g, "\n  ");

/** On a machine without mail, every mail becomes a file that a mail program can open. */
function toFolder(settings: Settings): MailTransport {
  let last = 0;
  return async (mail) => {
    const folder = mailFolder(settings);
    await mkdir(folder, { recursive: true, mode: 0o700 });
    // Two mails of one moment keep their order, since their names sort by it.
    last = Math.max(Date.now(), last + 1);
    const now = new Date(last);
    const name = `${now.toISOString().replaceAll(":", "-")} ${mail.to.replace(/[^\w.@+-]/g, "_")}.eml`;
    const file = join(folder, name);
    await writeFile(`${file}.part`, messageOf(mail, settings.mailFrom, now), { mode: 0o600 });
    await rename(`${file}.part`, file);
    if (settings.printsMails) console.log(forTerminal(mail));
  };
}

const toCommand =
  (settings: Settings, command: string): MailTransport =>
  (mail) =>
    new Promise((resolve, reject) => {
      const [program = "", ...args] = command.split(/\s+/);
      const child = spawn(program, args, { stdio: ["pipe", "ignore", "inherit"] });
      child.on("error", reject);
      child.on("exit", (code) =>
        code === 0 ? resolve() : reject(new Error(`The mail program ended with ${code}`)),
      );
      child.stdin.on("error", reject);
      child.stdin.end(messageOf(mail, settings.mailFrom, new Date()));
    });

export const mailTransport = (settings: Settings): MailTransport =>
  settings.mailCommand ? toCommand(settings, settings.mailCommand) : toFolder(settings);
