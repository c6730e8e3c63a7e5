import { spawn } from "node:child_process";
import { randomUUID } from "node:crypto";
import { accessSync, constants } from "node:fs";
import { mkdir, rename, writeFile } from "node:fs/promises";
import { delimiter, join } from "node:path";
import { domainToASCII } from "node:url";
import type { Settings } from "@service/settings";

export type Mail = {
  readonly to: string;
  readonly subject: string;
  readonly text: string;
  /** Who gets the answer, when it isn't the service. */
  readonly replyTo?: string | undefined;
};

export type MailTransport = (mail: Mail) => Promise<void>;

const base64 = (text: string): string => Buffer.from(text).toString("base64");

/** Line breaks in a header would let its writer add further ones. */
const inOneLine = (text: string): string => text.replace(/[\r\n\0]+/g, " ");

const header = (text: string): string => {
  const line = inOneLine(text);
  if (/^[\x20-\x7e]*$/.test(line)) return line;
  // An encoded word may have 75 letters.
  return (line.match(/.{1,11}/gu) ?? []).map((piece) => `=?UTF-8?B?${base64(piece)}?=`).join("\n ");
};

/** Nobody decodes an address. Its domain can be written with plain letters, the rest stands as it is. */
function address(text: string): string {
  const [, person = "", domain = ""] = /^(.*@)?(.*)$/.exec(inOneLine(text)) ?? [];
  return person + (domainToASCII(domain) || domain);
}

/** An operator may write "Name <address>". Only the name may be encoded. */
function sender(from: string): { readonly line: string; readonly domain: string } {
  const [, name = "", bracketed = from] = /^(.*\S)\s*(<.*>)$/.exec(from) ?? [];
  const domain = /@([^\s>]+)/.exec(bracketed)?.[1] ?? "localhost";
  return { line: name ? `${header(name)} ${bracketed}` : bracketed, domain };
}

/** On their way, long lines are cut or refused, and a dot alone in its line ends the mail. */
const travelsAsItIs = (text: string): boolean =>
  text.split("\n").every((line) => line !== "." && Buffer.byteLength(line) < 998);

const bodyOf = ({ text }: Mail): readonly string[] =>
  travelsAsItIs(text)
    ? ["Content-Transfer-Encoding: 8bit", "", text]
    : ["Content-Transfer-Encoding: base64", "", base64(text).replace(/.{76}/g, "$&\n")];

const messageOf = (mail: Mail, from: string, now: Date): string =>
  [
    `From: ${sender(from).line}`,
    `To: ${address(mail.to)}`,
    ...(mail.replyTo ? [`Reply-To: ${address(mail.replyTo)}`] : []),
    `Subject: ${header(mail.subject)}`,
    `Date: ${now.toUTCString().replace("GMT", "+0000")}`,
    `Message-ID: <${randomUUID()}@${sender(from).domain}>`,
    "MIME-Version: 1.0",
    "Content-Type: text/plain; charset=utf-8",
    ...bodyOf(mail),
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

const isProgram = (file: string): boolean => {
  try {
    accessSync(file, constants.X_OK);
    return true;
  } catch {
    return false;
  }
};

/** The mail program of the settings when this machine has none of that name: no mail will go out. */
export function missingMailProgram({ mailCommand }: Settings): string | undefined {
  const program = mailCommand?.split(/\s+/)[0];
  if (!program) return undefined;
  const folders = program.includes("/") ? [""] : (process.env["PATH"] ?? "").split(delimiter);
  return folders.some((folder) => isProgram(folder ? join(folder, program) : program)) ? undefined : program;
}

/** Somebody waits for the answer. */
const PATIENCE_MS = 60_000;

const toCommand =
  (settings: Settings, command: string): MailTransport =>
  (mail) =>
    new Promise((resolve, reject) => {
      const [program = "", ...args] = command.split(/\s+/);
      const child = spawn(program, args, { stdio: ["pipe", "ignore", "inherit"], timeout: PATIENCE_MS });
      child.on("error", reject);
      child.on("exit", (code, signal) =>
        code === 0 ? resolve() : reject(new Error(`The mail program ended with ${code ?? signal}`)),
      );
      child.stdin.on("error", reject);
      child.stdin.end(messageOf(mail, settings.mailFrom, new Date()));
    });

export const mailTransport = (settings: Settings): MailTransport =>
  settings.mailCommand ? toCommand(settings, settings.mailCommand) : toFolder(settings);
