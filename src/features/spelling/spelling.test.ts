import { type AppEvent, event } from "@client/core/loop/events";
import { topic } from "@client/core/routes/topics";
import { applyToState } from "@client/core/state/app-state";
import { testSystem } from "@client/core/test-system";
import { question } from "@client/core/views/queries";
import "@client/core/views/system-queries";
import { tellTimesIn } from "@client/core/views/time-text";
import "@client/editing/paragraphs/operation-events";
import { dictById, equal, getIn, setOf } from "@model/data";
import type { DraftId, Paragraph } from "@model/document/paragraph";
import { wordRanges } from "@model/spelling/words";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import "@features/account/queries";
import "@features/account/settings";
import "./corrections";
import "./follow-edits";
import { languageName } from "./languages";
import "./queue";
import { misspellingsIn, spellcheckOf, textOf, wantedLocale } from "./state";
import "./tour";

beforeEach(() => void vi.useFakeTimers());

function checking(texts: readonly string[]) {
  const paragraphs = texts.map((t, at): Paragraph => ({ id: `p${at}`, kind: ":action", content: { t } }));
  const document = { paragraphs: dictById(paragraphs), "paragraph-order": paragraphs.map(({ id }) => id) };
  const app = testSystem({ state: { topic: topic(":drafts", "d"), document } });
  /** For this checker a word with a "q" is wrong, and so is "INT". */
  const answer = (locale = "en_US") => {
    const { paragraphs: sent = [], "batch-id": id = "" } = spellcheckOf(app.state).current ?? {};
    const misspellings = sent.map(({ id, t }) => ({
      id,
      ranges: wordRanges(t).filter((range) => /q|INT/.test(t.slice(...range))),
      "other-language?": t.startsWith("foreign"),
    }));
    app.dispatch(event(":spellcheck/result", { "batch-id": id, locale, misspellings }));
  };
  app.dispatch(event(":spellcheck/init"));
  vi.runAllTimers();
  return {
    app,
    answer,
    underlined: () => misspellingsIn(app.state, "p0").map((range) => textOf(app.state, "p0").slice(...range)),
    type: (p: number, i: string) =>
      app.dispatch(event(":change-content", { "paragraph-id": "p0", change: [{ p, i }] })),
  };
}

test("underlines stay on their words through edits, and a result that an edit has outrun is asked for again", () => {
  const { answer, underlined, type } = checking(["INT. aq bq"]);
  type(5, "so ");
  answer();
  expect(underlined()).toEqual([]);
  answer();
  type(13, " and");
  type(5, "and ");
  expect(underlined()).toEqual(["aq", "bq"]);
  type(14, "x");
  expect(underlined()).toEqual(["bq"]);
  vi.runAllTimers();
  answer();
  expect(underlined()).toEqual(["aqx", "bq"]);
});

test.each([
  [":en", undefined, "de-AT", "en_US"],
  [":fr", undefined, "en-US", "fr"],
  [":fr", "en_GB", "de-AT", "en_GB"],
  [undefined, undefined, "de-AT", "de"],
  [undefined, undefined, "en-GB", "en_GB"],
  [undefined, undefined, "ja", "en_US"],
])(
  "with the interface in %s, %s chosen and a browser in %s, %s is checked",
  (locale, dict, browsers, checked) => {
    const { app } = checking(["Une phrase."]);
    applyToState(app.system, [
      { p: [":current-account", ":settings"], set: { locale, spelling: { dict } } },
      { p: [":env-info", ":browser-language"], set: browsers },
    ]);
    expect([wantedLocale(app.state), app.ask(question(":spellcheck/dict"))]).toEqual([checked, checked]);
  },
);

test("an English text in a French interface is checked in English, without any underline before", () => {
  const { app, answer, underlined } = checking(["foreign aq", "foreign bq", "fine"]);
  applyToState(app.system, [{ p: [":current-account", ":settings"], set: { locale: ":fr" } }]);
  app.dispatch(event(":spellcheck/init"));
  vi.runAllTimers();
  answer("fr");
  expect(underlined()).toEqual([]);
  vi.runAllTimers();
  answer("en_US");
  expect(underlined()).toEqual(["aq"]);
});

test("a text that has only seemed English goes back to the interface's language, and stays there", () => {
  const { app, answer } = checking(["foreign", "foreign", "foreign"]);
  applyToState(app.system, [{ p: [":current-account", ":settings"], set: { locale: ":fr" } }]);
  app.dispatch(event(":spellcheck/init"));
  const locales = [1, 2, 3].map(() => {
    vi.runAllTimers();
    const locale = wantedLocale(app.state) ?? "";
    answer(locale);
    return locale;
  });
  expect([...locales, wantedLocale(app.state)]).toEqual(["fr", "en_US", "fr", "fr"]);
});

test("the names of those who speak are known words, also when the text has introduced them before", () => {
  const { app, answer, underlined } = checking(["Aq finds Aq's aq d’Aq. Bq."]);
  answer();
  expect(underlined()).toEqual(["Aq", "Aq's", "aq", "d’Aq", "Bq"]);
  const spoken = { lines: 1, "scene-ids": setOf<string>() };
  applyToState(app.system, [{ p: [":edit", ":analysis", ":characters", "old aq"], set: spoken }]);
  app.dispatch(event(":spellcheck/check-next"));
  expect(underlined()).toEqual(["aq", "Bq"]);
  app.dispatch(event(":spellcheck/enqueue", { ids: ["p0"] }));
  answer();
  expect(underlined()).toEqual(["aq", "Bq"]);
});

test.each([false, true])(
  "a character of the season is a known word, also when checked before: %s",
  (isBefore) => {
    const { app, answer, underlined } = checking(["Aq counts the aq."]);
    const season = {
      paragraphs: dictById([{ id: "c", kind: ":outline/character", title: { t: "Aq Berg" } }]),
      "paragraph-order": [],
      outline: { characters: ["c"] },
    };
    if (isBefore) answer();
    applyToState(app.system, [{ p: [":edit", ":bible"], set: { document: season } }]);
    app.dispatch(event(":spellcheck/check-next"));
    if (!isBefore) answer();
    expect(underlined()).toEqual(["aq"]);
  },
);

test.each([
  [100, 50, "en_US", false],
  [101, 11, "en_US", true],
  [101, 10, "en_US", false],
  [101, 101, "de", false],
])("of %i paragraphs %i are foreign to %s: switched off %s", (count, foreign, locale, isOff) => {
  const { app, answer, type } = checking(
    Array.from({ length: count }, (_, at) => (at < foreign ? "foreign" : "fine")),
  );
  for (let batch = 0; batch < 3; batch++) answer(locale);
  // However often a paragraph is checked, it counts once.
  for (let pause = 0; pause < 5; pause++) {
    type(7, "s");
    vi.runAllTimers();
    answer(locale);
  }
  expect(app.events().some(([id]) => id === ":spellcheck/disable-wrong-language")).toBe(isOff);
});

test("a text that was in the right language stays so, whatever is replaced in it", () => {
  const { app, answer } = checking(Array.from({ length: 120 }, () => "a fine day to go out"));
  for (let batch = 0; batch < 3; batch++) answer();
  const replaced = Array.from({ length: 120 }, (_, at) =>
    event(":change-content", { "paragraph-id": `p${at}`, change: [{ p: 0, i: "foreign " }] }),
  );
  replaced.forEach(app.dispatch);
  for (let batch = 0; batch < 3; batch++) {
    vi.runAllTimers();
    answer();
  }
  expect(app.events().some(([id]) => id === ":spellcheck/disable-wrong-language")).toBe(false);
});

test.each([
  ["the wrong language", true],
  ["the writer", undefined],
])("switched off by %s, the check follows the choice of a language: %s", (_, isWrong) => {
  const { app } = checking(["aq"]);
  const spelling = { "disabled?": true, "wrong-language?": isWrong };
  applyToState(app.system, [{ p: [":current-account", ":settings", ":spelling"], set: spelling }]);
  app.dispatch(event(":spellcheck/select-language", { dict: "de" }));
  const on = event(":settings/set", { p: [":spelling", ":disabled?"], v: false });
  expect(app.events().some((sent) => equal(sent, on))).toBe(isWrong === true);
});

test.each([
  ["aq ", "ok bq"],
  ["aq", "ok bq"],
  ["zq", "aq bq"],
])("correcting %j in 'aq bq' gives %j", (word, text) => {
  const { app } = checking(["aq bq"]);
  const selection = { offset: 0, length: word.length };
  app.dispatch(event(":spellcheck/correct", { "paragraph-id": "p0", selection, word, suggestion: "ok" }));
  expect(textOf(app.state, "p0")).toBe(text);
});

test("a checker that couldn't be fetched without a line is asked again with the next one", () => {
  const { app, answer, underlined } = checking(["aq"]);
  app.dispatch(event(":spellcheck/failed", { message: "worker--not-loaded" }));
  app.dispatch(event(":spellcheck/try-again"));
  vi.runAllTimers();
  answer();
  expect(underlined()).toEqual([]);
  applyToState(app.system, [{ p: [":env-info", ":channel", ":connected?"], set: true }]);
  app.dispatch(event(":spellcheck/try-again"));
  vi.runAllTimers();
  answer();
  expect(underlined()).toEqual(["aq"]);
});

test.each([
  ["en", "English (United States)", "French"],
  ["fr", "Anglais (États-Unis)", "Français"],
])("languages have their names in the writer's own, %s", (language, english, french) => {
  tellTimesIn(language);
  onTestFinished(() => tellTimesIn("en"));
  expect(["en_US", "fr"].map(languageName)).toEqual([english, french]);
});

test("the walk through all mistakes begins at the caret", () => {
  const { app, answer } = checking(["aq", "fine", "bq"]);
  answer();
  applyToState(app.system, [{ p: [":edit", ":selection", ":focus-id"], set: "p1" }]);
  app.dispatch(event(":spellcheck.tour/toggle", { "force?": true }));
  expect(spellcheckOf(app.state).tour?.current?.id).toBe("p2");
});

test("who has switched the check off isn't told that there are no mistakes", () => {
  const { app } = checking(["aq"]);
  const off = { p: [":current-account", ":settings", ":spelling"], set: { "disabled?": true } } as const;
  applyToState(app.system, [off]);
  app.dispatch(event(":spellcheck.tour/toggle", { "force?": true }));
  expect(spellcheckOf(app.state).tour).toBeNull();
  const notice = app.events().find(([id]) => id === ":notifications/show")?.[1];
  expect(notice).toMatchObject({ kind: ":info" });
  // The second time somebody has switched it on meanwhile.
  for (const isOff of [true, false]) {
    applyToState(app.system, [{ ...off, set: { "disabled?": isOff } }]);
    const before = app.events().length;
    app.dispatch(getIn(notice, [":button", ":event"]) as AppEvent);
    const on = event(":settings/set", { p: [":spelling", ":disabled?"], v: false });
    expect(app.events().slice(before)).toContainEqual(on);
  }
});

test("a text in another language is left out alone, until another dictionary is chosen", () => {
  const { app } = checking(["Une phrase."]);
  const chosen = (dict: string) => event(":settings/set", { p: [":spelling", ":dict"], v: dict });
  const localeOf = (id: string) => wantedLocale({ ...app.state, topic: topic(":drafts", id as DraftId) });
  app.dispatch(chosen("en_GB"));
  app.dispatch(event(":spellcheck/disable-wrong-language"));
  expect([localeOf("d"), localeOf("e")]).toEqual([null, "en_GB"]);
  // Nobody hears that it has no mistakes.
  app.dispatch(event(":spellcheck.tour/toggle", { "force?": true }));
  expect(spellcheckOf(app.state).tour).toBeNull();
  expect(app.events().filter(([id]) => id === ":notifications/show")).toHaveLength(2);
  app.dispatch(chosen("fr"));
  expect(localeOf("d")).toBe("fr");
});
