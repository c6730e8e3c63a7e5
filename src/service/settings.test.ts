import { expect, test } from "vitest";
import { settingsFrom } from "./settings";

test.each([
  [{ PUBLIC_URL: "write.example.org" }, 'PUBLIC_URL must be a web address that begins with "https://"'],
  [{ PUBLIC_URL: "https://example.org/write" }, 'PUBLIC_URL can\'t have a path: write "https://example.org"'],
  [{ AI_URL: "localhost:11434/v1", AI_MODEL: "m" }, "AI_URL must be a web address"],
  [{ AI_URL: "http://localhost:11434/v1" }, "AI_URL needs AI_MODEL"],
])("%o leads nowhere and stops the start", (env, sentence) => {
  expect(() => settingsFrom(env)).toThrow(sentence);
});

test("links are made from the public address as browsers name it", () => {
  expect(settingsFrom({ PUBLIC_URL: "https://Write.example.org:443/" }).publicUrl).toBe(
    "https://write.example.org",
  );
});
