import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Settings } from "@service/settings";
import { afterAll, expect, test } from "vitest";
import { mailTransport, missingMailProgram } from "./mail";

const folder = mkdtempSync(join(tmpdir(), "mail-"));
afterAll(() => rmSync(folder, { recursive: true }));

const decoded = (text: string) => Buffer.from(text, "base64").toString();

test.each([
  ["a short one", "Regen.\nDraußen.", "8bit"],
  ["a paragraph longer than a line of mail", `${"Über den Fluss. ".repeat(80)}\nhttp://link`, "base64"],
  ["a dot alone in its line", "Wait\n.\nhttp://link", "base64"],
])("every word of a mail arrives: %s", async (_, text, encoding) => {
  const file = join(folder, "mail");
  const settings = { mailCommand: `tee ${file}`, mailFrom: "us@example.org" } as Settings;
  const subject = "Weiße Fassung für die ganze Mannschaft – bitte heute noch lesen";
  await mailTransport(settings)({ to: "mara@example.com", subject, text });

  const message = readFileSync(file, "utf8");
  const [head = "", ...body] = message.split("\n\n");
  expect(Math.max(...message.split("\n").map((line) => line.length))).toBeLessThan(80);
  const words = /^Subject: (.*(?:\n .*)*)/m.exec(head)![1]!.matchAll(/=\?UTF-8\?B\?(.*?)\?=/g);
  expect(Array.from(words, ([, word = ""]) => decoded(word)).join("")).toBe(subject);
  expect(head).toContain(`Content-Transfer-Encoding: ${encoding}`);
  const sent = body.join("\n\n");
  expect((encoding === "8bit" ? sent : decoded(sent)).trimEnd()).toBe(text);
});

test.each([
  ["tee -a mails", undefined],
  ["tea -a mails", "tea"],
  ["/nowhere/sendmail -t", "/nowhere/sendmail"],
])("whether a machine has the program of “%s” is known before the first mail", (mailCommand, missing) => {
  expect(missingMailProgram({ mailCommand } as Settings)).toBe(missing);
});

test.each([
  ["mara@müller.example", "mara@xn--mller-kva.example"],
  ["zoë@example.com", "zoë@example.com"],
])("a mail to %s finds its way", async (to, expected) => {
  const file = join(folder, "mail");
  const settings = { mailCommand: `tee ${file}`, mailFrom: "us@example.org" } as Settings;
  await mailTransport(settings)({ to, subject: "Hello", text: "Hello" });
  expect(readFileSync(file, "utf8")).toContain(`\nTo: ${expected}\n`);
});

test("the name of the sender may have any letters", async () => {
  const file = join(folder, "mail");
  const settings = { mailCommand: `tee ${file}`, mailFrom: "Équipe <us@example.org>" } as Settings;
  await mailTransport(settings)({ to: "mara@example.com", subject: "Hello", text: "Hello" });
  const message = readFileSync(file, "utf8");
  const [, name = ""] = /^From: =\?UTF-8\?B\?(.*)\?= <us@example\.org>$/m.exec(message) ?? [];
  expect(decoded(name)).toBe("Équipe");
  expect(message).toMatch(/^Message-ID: <[\w-]+@example\.org>$/m);
});
