import { dict, entries } from "@model/data";
import { Window } from "happy-dom";
import { afterEach, expect, test, vi } from "vitest";
import { readPageInputs } from "./page-inputs";

type PageWindow = Parameters<typeof readPageInputs>[0];

const open = (url: string, userAgent = "Chrome/120"): PageWindow =>
  // happy-dom leaves out parts of the platform that the client never asks for.
  new Window({ url, settings: { navigator: { userAgent } } }) as unknown as PageWindow;

afterEach(() => vi.restoreAllMocks());

test("a chosen service stays for the next page of this machine", () => {
  const window = open("http://localhost:4230/?app-host=%20https://test.example:81/x");
  expect(readPageInputs(window).host).toBe("test.example:81");
  window.history.replaceState(null, "", "/");
  expect(readPageInputs(window).url("/drafts/", "d1")).toBe("http://test.example:81/drafts/d1");
});

test("a service can't be chosen for a page from elsewhere, nor one that is no address", () => {
  const warn = vi.spyOn(console, "warn").mockReturnValue();
  expect(readPageInputs(open("https://write.example/?app-host=evil.example")).url("/data")).toBe(
    "https://write.example/data",
  );
  expect(readPageInputs(open("http://localhost:1/?app-host=a b")).host).toBe("localhost:1");
  expect(warn).toHaveBeenCalledWith("Ignoring invalid app-host override:", "a b");
});

test("of the address only known parameters are taken", () => {
  const inputs = readPageInputs(open("http://localhost/?settings=a&utm_source=b%20c&other=d"));
  expect([...entries(inputs.queryParams)].sort()).toEqual([
    ["settings", "a"],
    ["utm_source", "b c"],
  ]);
});

test.each([
  ["", undefined],
  ["#100%", "100%"],
  ["#p1b4e28ba-2fa1-11d2-883f-0016d3cca427", "p1b4e28ba-2fa1-11d2-883f-0016d3cca427"],
  [`#${encodeURIComponent('["^ ","~:topic",["~:desk"]]')}`, { topic: [":desk"] }],
])("the fragment %s", (hash, expected) => {
  expect(readPageInputs(open(`http://localhost/${hash}`)).urlFragment).toEqual(expected);
});

test("the campaign is known in a browser, not in the desktop shell, whose files lie beside the page", () => {
  const inputsOf = (userAgent: string) => {
    const window = open("http://localhost/", userAgent);
    window.localStorage.setItem("utm_ad", "x");
    window.assetUrls = { "/img/a.svg": "/img/a.svg?1" };
    return readPageInputs(window);
  };
  const inBrowser = inputsOf("Chrome/120");
  expect(inBrowser.source).toEqual(dict([["utm_ad", "x"]]));
  expect(inBrowser.assetUrl("/img/a.svg")).toBe("/img/a.svg?1");
  const inShell = inputsOf("Chrome/120 Kestrane-Desktop/1");
  expect(inShell.source).toBeUndefined();
  expect(inShell.assetUrl("/img/a.svg")).toBe("/img/a.svg");
});
