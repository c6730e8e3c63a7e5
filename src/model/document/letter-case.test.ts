import { dict, dictById, entries, lookup, putAll, setOf } from "@model/data";
import { fdxXml } from "@model/files/fdx/fdx-writer";
import { documentToMarkdown } from "@model/files/markdown-writer";
import { documentOf, line } from "@model/files/test-script";
import { newBeatsForParagraphs } from "@model/outline/beat-ops";
import { printAnalysis } from "@model/print/lay-out-pages";
import { printScript } from "@model/print/print-script";
import { taggingsByScene } from "@model/production/breakdown";
import { scriptReport, seriesReport } from "@model/production/reports";
import { sceneTargets } from "@model/production/shot-targets";
import { taggingTitle } from "@model/production/taggings";
import { publishedScenes } from "@model/schedule/publishing/scenes";
import { testTags } from "@model/schedule/test-schedule";
import { voiceCheck } from "@model/table-read/reading";
import { expect, test } from "vitest";
import { writtenRest } from "./keys/autocompleter";
import { completions } from "./keys/completions";
import { capitalsOf, speltDocument } from "./letter-case";
import { newParagraph } from "./new-paragraph";
import type { Document } from "./paragraph";
import { characterList } from "./screenplay/characters";

const app = "kestranepro";
const speech = (cue: string, text: string) => [line(":character", cue), line(":dialogue", text)];
const paragraphs = [
  line(":scene", "INT. istanbul limanı - GECE"),
  line(":action", "Yağmur dinmiş. İlker kapıyı açıyor, ışığı yakıyor."),
  ...speech("ilker", "Kim var orada?"),
  ...speech("Yılmaz", "Benim. Şapkamı unutmuşum."),
  ...speech("İLKER", "Gir içeri, ıslanma."),
  ...speech("YILMAZ", "Sağ ol."),
  line(":scene", "int. ev - night"),
  line(":shot", "diğer oda"),
  line(":transition", "dissolve to:"),
];
const script = documentOf(paragraphs);

const printed = (document: Document, title?: string) =>
  printScript({
    ...{ document, app, now: new Date(0) },
    "revision-name": {},
    script: { title },
    settings: { "title-page?": Boolean(title) },
  }).sheets.flatMap((sheet) =>
    sheet.flatMap((item) => (item.kind === "line" ? item.runs.map(({ text }) => text).join("") : [])),
  );

test.each([
  ["PDF", printed],
  ["Fountain", (document: Document) => documentToMarkdown({ document }, paragraphs).split(/\n|!!/)],
  ["FDX", (document: Document) => fdxXml(document, {}).split(/<[^>]+>/)],
])("a Turkish script has its own capitals in %s", (_, linesOf) => {
  const lines = linesOf(script).filter((text) => /\p{Lu}{2}/u.test(text) && text === text.toUpperCase());
  expect(lines.map((text) => text.replace(/^> ?/, ""))).toEqual([
    "INT. İSTANBUL LİMANI - GECE",
    "İLKER",
    "YILMAZ",
    "İLKER",
    "YILMAZ",
    "INT. EV - NIGHT",
    "DİĞER ODA",
    "DISSOLVE TO:",
  ]);
});

test("what Turkish puts behind a name is no English word", () => {
  expect(capitalsOf(line(":scene", "elif'in evi - gece"), "tr")).toBe("ELİF'İN EVİ - GECE");
});

test("text that only its format shows in capitals has its own letters in files and on cards", () => {
  const lines = [...paragraphs, line(":action", "diğer İstanbul"), line(":heading-1", "dinmiş yağmur")];
  const plain = { ...line(":scene", "eski liman"), "formatted?": true };
  const elements = dict(
    ([":action", ":heading-1"] as const).map((kind) => [kind, { "upper-case?": true }] as const),
  );
  const document = { ...documentOf([...lines, plain]), format: { elements } };
  expect(printed(document).map((text) => text.trim())).toEqual(
    expect.arrayContaining(["DİĞER İSTANBUL", "DİNMİŞ YAĞMUR", "eski liman"]),
  );
  for (const text of [documentToMarkdown({ document }, lines), fdxXml(document, {})])
    for (const { content } of lines.slice(-2)) expect(text).toContain(content?.t);
  const [insertion] = newBeatsForParagraphs({ document }, [lines.at(-1)!.id]);
  expect(insertion).toMatchObject([
    ":insert-paragraphs-after",
    { paragraphs: [{ title: { t: "dinmiş yağmur" } }] },
  ]);
});

test("so have its title, the list of its shots and the sheets of its schedule", () => {
  const state = { document: script };
  const breakdown = taggingsByScene(testTags, state);
  expect(printed(script, "Işıl ile İnci")).toContain("IŞIL İLE İNCİ");
  expect(printed(script, " ")).toContain("UNTITLED");
  expect(sceneTargets(state, breakdown, "").map(({ heading }) => heading)).toEqual([
    "1 - INT. İSTANBUL LİMANI - GECE",
    "2 - INT. EV - NIGHT",
  ]);
  expect(publishedScenes(script, testTags, breakdown).map(({ fields }) => fields["scene-heading"])).toEqual([
    "INT. İSTANBUL LİMANI - GECE",
    "INT. EV - NIGHT",
  ]);
});

test.each([
  [
    "English",
    "Yıldız and Işıl sit by the window. 'Sağ ol, kızım,' he says, and nobody has spoken since noon.",
  ],
  ["German", "Yıldız gießt Tee ein. Ilse sitzt still am Fenster, und draußen ist es spät geworden."],
  ["French", "Yıldız ouvre la fenêtre. Işıl est déjà là, à côté de la voiture, et il fait nuit."],
  ["English", "He waits. Nick?"],
  ["Romanian", "Ileana şi Ion stau. Nimeni nu ştie şi nimeni nu întreabă ce s-a întâmplat aici."],
])("%s stays as it is, whoever is named in it", (_, text) => {
  const document = documentOf([
    line(":scene", "int. ışıl's kitchen"),
    line(":action", text),
    ...speech("ali", text),
    ...speech("yıldız", text),
  ]);
  expect(speltDocument(document)).toBe(document);
});

test("a Turkish character is one, whichever letters name it, also on a card and in the breakdown", () => {
  const cards = ["İlker", "Yilmaz"].map((t) => newParagraph(":outline/character", { title: { t } }));
  // As it was written where nothing had told the language yet.
  const longer = documentOf([...paragraphs, ...speech("Ilker", "Evet.")]);
  const document = {
    ...longer,
    paragraphs: putAll(longer.paragraphs, entries(dictById(cards))),
    outline: { characters: cards.map(({ id }) => id) },
  };
  const analysis = printAnalysis(document, app);
  const listed = characterList({ document, edit: { analysis } });
  expect(listed.map(({ id, name }) => [id, lookup(analysis.characters, name)?.lines])).toEqual(
    cards.map(({ id }, k) => [id, 3 - k]),
  );
  const { cast } = scriptReport(document, analysis, null);
  expect(cast.map(({ character, words }) => [character.toUpperCase().normalize(), words])).toEqual([
    ["İLKER", 7],
    ["YILMAZ", 5],
  ]);
  const proposed = taggingsByScene(testTags, { document })["auto-taggings"].values();
  expect(Array.from(proposed, taggingTitle)).toEqual(["İstanbul Limanı", "İlker", "Yılmaz", "Ev"]);
});

test.each([
  ["O’BRIEN", "O'BRIEN", "O'Brien"],
  ["小明（画外音）", "小明", "小明"],
  ["MARA", "MARA", "Mara "],
  ["MARY\u00a0ANN", "MARY ANN", "Mary Ann"],
  ["JEAN\u2011LUC", "JEAN-LUC", "Jean-Luc"],
])("%s, %s and the card %j are one character, who speaks in one set", (first, second, title) => {
  const card = newParagraph(":outline/character", { title: { t: title } });
  const spoken = documentOf([
    ...[line(":scene", "INT. JOE’S DINER - DAY"), ...speech(first, "Hello.")],
    ...[line(":scene", "INT. JOE'S DINER - DAY"), ...speech(second, "Hello.")],
  ]);
  const document = {
    ...spoken,
    paragraphs: putAll(spoken.paragraphs, entries(dictById([card]))),
    outline: { characters: [card.id] },
  };
  const analysis = printAnalysis(document, app);
  const withoutCard = (document: Document) =>
    voiceCheck({ document, provider: ":murf", narrator: undefined }, spoken["paragraph-order"]).missing
      .length;
  const settings = { "export-area": "sides", character: title } as const;
  const sides = printScript({ document, app, now: new Date(0), "revision-name": {}, script: {}, settings });
  const report = scriptReport(document, analysis, null);
  const other = documentOf(speech(second, "Hello."));
  const season = seriesReport([
    ["One", report],
    ["Two", scriptReport(other, printAnalysis(other, app), null)],
  ]);
  expect({
    reported: [...report.cast.map(({ lines }) => lines), report.locations.length],
    ofSeason: season.characters.map(({ lines }) => lines),
    offered: completions(line(":scene", "INT. JOE"), "INT. JOE", { document, edit: { analysis } }).suggestions
      .length,
    proposed: taggingsByScene(testTags, { document })["auto-taggings"].size,
    listed: characterList({ document, edit: { analysis } }).map(
      ({ name }) => lookup(analysis.characters, name)?.["scene-ids"].size,
    ),
    withoutCard: [document, spoken].map(withoutCard),
    inSides: JSON.stringify(sides.sheets).split("Hello.").length - 1,
  }).toEqual({
    ...{ reported: [2, 1], ofSeason: [3], offered: 1, proposed: 2, listed: [2] },
    ...{ withoutCard: [0, 1], inSides: 2 },
  });
});

test.each([
  [":character", "il", "İLKER", "ker"],
  [":character", "y", "YILMAZ", "ılmaz"],
  [":scene", "INT. ist", "İSTANBUL LİMANI", "anbul limanı"],
  [":scene", "INT. EV - ni", "NIGHT", "ght"],
  [":scene", "INT. EV - l", "LATER", "ater"],
  [":transition", "d", "DISSOLVE TO:", "issolve to:"],
] as const)("in a %s of a Turkish script %j is completed to %s", (kind, typed, name, rest) => {
  const state = { document: script, edit: { analysis: printAnalysis(script, app) } };
  const list = completions(line(kind, typed), typed, state);
  expect(list.suggestions[0]).toBe(name);
  expect(writtenRest(list, "tr")).toBe(rest);
});

test("a Turkish name that shall not be completed stays away, also when it was stored before the language was known", () => {
  const exclusions = { "completion-exclusions": { character: setOf(["ilker"]) } };
  const edit = { analysis: printAnalysis(script, app) };
  const state = { document: script, edit, "current-account": { settings: exclusions } };
  expect(completions(line(":character", "il"), "il", state).suggestions).toEqual([]);
});
