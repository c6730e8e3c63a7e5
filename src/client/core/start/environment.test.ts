import { expect, test } from "vitest";
import type { State } from "../state/state";
import { environmentInfo, isPhoneLayout } from "./environment";

const chrome = (version: number, system = "Windows NT 10.0; Win64; x64", more = "") =>
  `Mozilla/5.0 (${system}) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/${version}.0.0.0 Safari/537.36${more}`;
const safari = (version: string, system: string) =>
  `Mozilla/5.0 (${system}) AppleWebKit/605.1.15 (KHTML, like Gecko) Version/${version} Safari/605.1.15`;
const iphone = "iPhone; CPU iPhone OS 17_1 like Mac OS X";
const mac = "Macintosh; Intel Mac OS X 10_15_7";
const explorer = "Mozilla/5.0 (Windows NT 10.0; WOW64; Trident/7.0; rv:11.0) like Gecko";

test.each([
  [chrome(50), ":chrome", ":win", "unsupported"],
  [chrome(51), ":chrome", ":win", "fine"],
  [chrome(120, "Linux; Android 14"), ":chrome", ":android", "fine"],
  [safari("16.6", mac), ":safari", ":mac", "unsupported"],
  [safari("17", mac), ":safari", ":mac", "fine"],
  [safari("17.1", iphone), ":safari", ":ios", "fine"],
  // In the app of a search engine.
  [safari("", iphone).replace("Version/ ", ""), ":safari", ":ios", "fine"],
  [explorer, ":ie", ":win", "unsupported"],
  [chrome(64, undefined, " Edge/17.1"), ":edge", ":win", "warned"],
  ["Mozilla/5.0 (X11; Linux x86_64; rv:128.0) Gecko/20100101 Firefox/128.0", ":firefox", ":other", "fine"],
  ["Something/1.0 (iPad)", ":other", ":ios", "fine"],
])("%s", (userAgent, browser, platform, verdict) => {
  const info = environmentInfo(userAgent);
  expect(info).toMatchObject({ browser, platform });
  const found = info["unsupported-browser?"] ? "unsupported" : info["warn-browser?"] ? "warned" : "fine";
  expect(found).toBe(verdict);
});

test("a browser that lacks what the client is written with is too old, whatever its number", () => {
  expect(environmentInfo(chrome(120), { isCurrent: false })["unsupported-browser?"]).toBe(true);
});

test.each([
  ["an iPhone", safari("17.1", iphone), 5, true],
  ["an iPad", safari("17.1", mac), 5, true],
  ["a Mac", safari("17.1", mac), 0, false],
  ["a large Android tablet", chrome(120, "X11; Linux x86_64"), 10, true],
  ["a Windows tablet with its keyboard", chrome(120), 10, false],
])("a finger comes first on %s: %4$s", (_, userAgent, touchPoints, expected) => {
  const info = environmentInfo(userAgent, { touchPoints, isCoarse: touchPoints > 0 });
  expect(info["finger-first?"]).toBe(expected);
});

test("the desktop shell is never too old", () => {
  const info = environmentInfo(chrome(40), { isDesktop: true });
  expect(info).toMatchObject({ browser: ":chrome", "warn-browser?": false });
  expect(info["unsupported-browser?"]).toBeUndefined();
});

test.each([
  [{ browser: ":safari", window: { dimensions: [449, 900] } }, true],
  [{ browser: ":safari", window: { dimensions: [450, 900] } }, false],
  [{ browser: ":chrome", window: { dimensions: [400, 900] } }, false],
  [{ "ios?": true, "app?": true }, true],
  [{ "ios?": true, "app?": true, "tablet?": true }, false],
])("%o is a phone's layout: %s", (info, expected) => {
  expect(isPhoneLayout({ "env-info": info } as State)).toBe(expected);
});
