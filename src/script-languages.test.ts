// @vitest-environment happy-dom

// A script is read and written in its own language. A further one is a further row.
import { handle } from "@client/core/loop/events";
import { testSystem } from "@client/core/test-system";
import { FieldEditor } from "@client/richtext/editor/field-editor";
import { Portals } from "@client/richtext/portals";
import type { Keyword } from "@model/data";
import { completions } from "@model/document/keys/completions";
import { mainOrder } from "@model/document/paragraph";
import { parseSceneHeading, sceneSetName } from "@model/document/screenplay/scene-heading";
import { quoteLanguage, scriptLanguage } from "@model/document/script-language";
import { titleCase } from "@model/document/text-patterns";
import { readFountain } from "@model/files/import/fountain-reader";
import { readPrintedScreenplay } from "@model/files/import/printed-screenplay";
import { readStyledLines } from "@model/files/import/styled-lines";
import { documentOf, line, shown } from "@model/files/test-script";
import { printAnalysis } from "@model/print/lay-out-pages";
import { printScript } from "@model/print/print-script";
import { timeOfDayClass } from "@model/schedule/values";
import { Selection } from "prosemirror-state";
import { expect, test } from "vitest";

type Row = {
  /** At night, with a flashback. */
  readonly night: string;
  readonly exterior: string;
  readonly transition: string;
  /** What "- N" and the like offers first where other headings have it. */
  readonly offer: readonly [typed: string, offered: string];
  /** Typed in small letters. */
  readonly speech: readonly [typed: string, written: string];
  readonly set: readonly [heading: string, name: string];
  /** What stands at the end of a page, and at the top of the next. */
  readonly seam: readonly [more: string, contd: string];
  readonly quoted: string;
  readonly words: string;
};

const languages: Readonly<Record<string, Row>> = {
  en: {
    night: "INT. KITCHEN - NIGHT - FLASHBACK",
    exterior: "INT/EXT. BEACH - DAY",
    transition: "FADE TO BLACK.",
    offer: ["n", "NIGHT"],
    speech: ["-- no? mr. and Mrs. Berg wait. so do I. what", "-- no? Mr. and Mrs. Berg wait. So do I. What"],
    set: ["HOUSE OF CARDS", "House of Cards"],
    seam: ["(MORE)", "ANNA (CONT'D)"],
    quoted: "“Yes”",
    words: "She is the last of the house, and he waits with her to the end of the day.",
  },
  fr: {
    night: "INT. CUISINE - NUIT - FLASHBACK",
    exterior: "EXT. AUBERGE - JOUR",
    transition: "FONDU AU NOIR.",
    offer: ["n", "NUIT"],
    speech: [
      "— quoi ? dit J.-P. à M. le maire. vas-y. il y en a. état",
      "— quoi ? dit J.-P. à M. le maire. Vas-y. Il y en a. État",
    ],
    set: ["BORD DE LA MER", "Bord de la Mer"],
    seam: ["(À SUIVRE)", "ANNA (SUITE)"],
    quoted: "« Yes »",
    words: "Elle est dans une maison et les enfants ne sont pas du village, vous savez.",
  },
  de: {
    night: "INNEN. KÜCHE - NACHT - RÜCKBLENDE",
    exterior: "AUSSEN. STRAND - TAG",
    transition: "SCHNITT AUF:",
    offer: ["n", "NACHT"],
    speech: ["z. B. der Hof, bzw. das Haus. öl", "Z. B. der Hof, bzw. das Haus. Öl"],
    set: ["HAUS AM SEE", "Haus am See"],
    seam: ["(WEITER)", "ANNA (FORTS.)"],
    quoted: "„Yes“",
    words: "Sie ist nicht mit dem Hund in die Stadt gegangen, und der Mann wartet auf das Boot.",
  },
  es: {
    night: "INT. COCINA - NOCHE - FLASHBACK",
    exterior: "EXT. PLAYA - DIA",
    transition: "FUNDIDO A NEGRO.",
    offer: ["n", "NOCHE"],
    speech: ["—¿qué? dijo la Sra. de Luna. él", "—¿qué? dijo la Sra. de Luna. Él"],
    set: ["CASA DE LA ABUELA", "Casa de la Abuela"],
    seam: ["(MÁS)", "ANNA (CONT.)"],
    quoted: "“Yes”",
    words: "El perro no está en la casa, pero los niños y las niñas esperan una respuesta del mar.",
  },
  it: {
    night: "INT. CUCINA - NOTTE - FLASHBACK",
    exterior: "EST. SPIAGGIA - GIORNO",
    transition: "DISSOLVENZA A NERO.",
    offer: ["n", "NOTTE"],
    speech: ["— cosa? disse l'avv. rossi. non c'è. è", "— cosa? disse l'avv. rossi. Non c'è. È"],
    set: ["CASA DI MARIA", "Casa di Maria"],
    seam: ["(SEGUE)", "ANNA (CONT.)"],
    quoted: "“Yes”",
    words: "Il cane non è nel giardino della casa, che per gli altri sono solo pietre.",
  },
  tr: {
    night: "İÇ. MUTFAK - GECE - GERİYE DÖNÜŞ",
    exterior: "DIŞ. SAHİL - GÜN",
    transition: "KARARMA.",
    offer: ["g", "GECE"],
    speech: ["- ne? dedi av. Kaya. iyi", "- ne? dedi av. Kaya. İyi"],
    set: ["DENİZ VE KUM", "Deniz ve Kum"],
    seam: ["(DEVAMI VAR)", "ANNA (DEVAM)"],
    quoted: "“Yes”",
    words: "Kadın kapının yanında ışığı açtı, adam sessizce dışarı çıktı ve ağır ağır yürüdü.",
  },
};

const app = "kestranepro";

handle(":change-content", () => undefined);
handle(":focus/selection-changed", () => undefined);

function type(text: string, props: object): string {
  const system = testSystem({ state: {} });
  const place = document.body.appendChild(document.createElement("div"));
  const field = {
    content: { t: "" },
    paragraphId: "p",
    orderPath: mainOrder,
    docKind: ":document" as Keyword,
  };
  const editor = new FieldEditor(place, { ...field, ...props }, system.dispatch, new Portals());
  const { view } = editor;
  view.dispatch(view.state.tr.setSelection(Selection.atEnd(view.state.doc)));
  for (const letter of text) {
    const { from, to } = view.state.selection;
    const plain = () => view.state.tr.insertText(letter);
    if (!view.someProp("handleTextInput", (rule) => rule(view, from, to, letter, plain)))
      view.dispatch(plain());
  }
  const written = view.state.doc.textContent;
  editor.destroy();
  return written;
}

test.each(Object.entries(languages))(
  "a script in %s is read and written in its language",
  (language, row) => {
    const night = parseSceneHeading(row.night);
    const exterior = parseSceneHeading(row.exterior);
    expect(sceneSetName(night)?.split(" ")).toHaveLength(1);
    expect([night["scene/ie-kind"], timeOfDayClass(night["scene/time-of-day"])]).toEqual(["int", ":night"]);
    expect(exterior["scene/ie-kind"]).toBe(language === "en" ? "i/e" : "ext");
    expect(timeOfDayClass(exterior["scene/time-of-day"])).toBe(":day");
    expect(sceneSetName(parseSceneHeading(`INT. ${row.set[0]} - 12:00`))).toBe(row.set[1]);

    const imported = readFountain(`${row.night}\n\n${row.words}\n\n${row.transition}\n\n${row.exterior}`);
    expect(imported.paragraphs.map(({ kind }) => kind)).toEqual([
      ":scene",
      ":action",
      ":transition",
      ":scene",
    ]);
    expect(scriptLanguage({ document: documentOf(imported.paragraphs) })).toBe(language);
    const below = [row.transition, row.words, row.night].map((t) => ({ content: { t } }));
    const typedInWord = readStyledLines([{ content: { t: "ANNA" }, align: ":center" }, ...below]);
    expect(typedInWord.paragraphs.map(({ kind }) => kind)).toEqual([":transition", ":action", ":scene"]);

    const [typed, offered] = row.offer;
    const heading = line(":scene", `INT. X - ${typed}`);
    const script = documentOf([...imported.paragraphs, heading]);
    const state = { document: script, edit: { analysis: printAnalysis(script, app) } };
    expect(completions(heading, heading.content!.t, state).suggestions[0]).toBe(offered);

    const capitals = language === "tr" ? "tr" : true;
    expect(type(row.speech[0], { autoCapitalize: capitals })).toBe(row.speech[1]);
    const beside = 'A "b" ';
    const quoted = type('"*Yes*"', { content: { t: beside }, smartQuotes: language });
    expect(quoted).toBe(beside + row.quoted);

    const speech = Array.from({ length: 60 }, () => row.words).join(" ");
    const spoken = documentOf([
      line(":scene", row.night),
      line(":character", "ANNA"),
      line(":dialogue", speech),
    ]);
    const facts = { script: {}, settings: {}, now: new Date(), "revision-name": {} };
    const { sheets, paper } = printScript({ ...facts, app, document: spoken });
    const pages = sheets.map((sheet) => ({
      ...paper,
      pieces: sheet.flatMap((item) => {
        const text = item.kind === "line" ? item.runs.map((run) => run.text).join("") : "";
        return text.trim() ? [{ text, x: item.x, y: item.y, width: 7.2 * text.length, size: 12 }] : [];
      }),
    }));
    const texts = pages.map(({ pieces }) => pieces.map(({ text }) => text));
    expect([texts[0]!.at(-1), texts[1]!.find((text) => text.startsWith("ANNA"))]).toEqual(row.seam);
    expect(shown(readPrintedScreenplay(pages).paragraphs)).toEqual([
      `scene: ${row.night}`,
      "character: ANNA",
      `dialogue: ${speech}`,
    ]);
  },
);

test.each([
  ["fr", "CHAMBRE D'HÔTEL", "Chambre d'Hôtel"],
  ["it", "CASA DELL'AMICO", "Casa dell'Amico"],
  ["it", "SALA D’ASPETTO", "Sala d’Aspetto"],
  ["en", "THE D'ARCY ROOM", "The D'Arcy Room"],
  ["en", "ALL'S WELL DINER", "All's Well Diner"],
  ["en", "PLACE DE L'HORLOGE", "Place de l'Horloge"],
] as const)("in a script in %s the set %s is called %s, also on a schedule", (language, typed, name) => {
  expect(sceneSetName(parseSceneHeading(`INT. ${typed} - 12:00`), language)).toBe(name);
  expect(titleCase(name)).toBe(name);
});

test.each([
  ["en", "ANNA DE LUCA", "Anna De Luca"],
  ["en", "MAN AT THE DOOR", "Man at the Door"],
  ["fr", "FEMME DE MÉNAGE", "Femme de Ménage"],
  ["fr", "CHAUFFEUR D'AUTOBUS", "Chauffeur d'Autobus"],
  ["it", "TONY D'ANGELO", "Tony D'Angelo"],
  ["it", "Anna de Luca", "Anna de Luca"],
] as const)("in a script in %s the character %s is called %s, also on a schedule", (language, cue, name) => {
  expect(titleCase(cue, language)).toBe(name);
  expect(titleCase(name)).toBe(name);
});

test("a text in a language that isn't known here gets English words", () => {
  const words =
    "Não sei se ele vem com a filha, mas a casa é do avô e o cão não gosta de ninguém no quintal.";
  expect(scriptLanguage({ document: documentOf([line(":action", words)]) })).toBe("en");
});

test.each([
  ["Los Angeles", [line(":scene", "EXT. LOS ANGELES - ")]],
  ["Las Vegas", [line(":action", "In Las Vegas, Las Vegas and Las Vegas."), line(":character", "EL LA LAS")]],
  ["a French café", [line(":scene", "INT. LES AMIS DE LA MER - DAY"), line(":action", "Sam waits.")]],
])("names tell no language: %s", (_, paragraphs) => {
  expect(scriptLanguage({ document: documentOf(paragraphs) })).toBe("en");
});

test.each([
  ["AUSSEN WALD", ":scene"],
  ["12. KÜCHE - INNEN/TAG", ":scene"],
  ["EST SPIAGGIA NOTTE", ":scene"],
  ["İÇ SES", ":shot"],
  ["EST-CE VRAI ?", ":shot"],
  ["Innen ist es warm.", ":action"],
])("a marker without its full stop: %s", (text, kind) => {
  const { paragraphs } = readFountain(`INT. X - DAY\n\nSam waits.\n\n${text}\n\nShe goes.`);
  expect(paragraphs[2]!.kind).toBe(kind);
});

test.each(["« Quoi ? dit-il", "»Was?« Er kam? Und"])("who asks within French quotes goes on: %s", (text) => {
  expect(type(text.replace("U", "u"), { autoCapitalize: true })).toBe(text);
});

test.each([
  ["Written by", "Ada Lund"],
  ["Written and Directed by Ada Lund"],
  ["Drehbuch von", "Ada Lund", "1. Fassung"],
  ["écrit par", "Ada Lund"],
  ["Un film de Ada Lund"],
  ["Escrito por", "Ada Lund"],
  ["Guión: Ada Lund"],
  ["Scritto e diretto da", "Ada Lund"],
  ["Soggetto e sceneggiatura di", "Ada Lund"],
  ["Yazan", "Ada Lund"],
])("a title page names its author: %s", (...credit) => {
  const title = ["LOW WATER", "", ...credit].map((t) => ({ content: { t }, align: ":center" as const }));
  const { fields } = readStyledLines([...title, { content: { t: "INT. HOUSE - DAY" } }]);
  expect(fields).toEqual({ title: "LOW WATER", subtitle: "", "written-by": "Ada Lund" });
});

test("a title of several lines is no credit", () => {
  const title = ["LA VOZ", "DE", "LA MAREA", "", "Escrito por", "Ada Lund"];
  const lines = title.map((t) => ({ content: { t }, align: ":center" as const }));
  const { fields } = readStyledLines([...lines, { content: { t: "INT. CASA - DÍA" } }]);
  expect(fields).toEqual({ title: "LA VOZ DE LA MAREA", subtitle: "", "written-by": "Ada Lund" });
});

test("quotes stay as they are in a text", () => {
  const words = "“Ich weiß es nicht”, sagte er, und das war nicht das letzte Wort.";
  const textOf = (count: number) => ({
    document: documentOf(Array.from({ length: count }, () => line(":general", words))),
  });
  expect([3, 10].map((count) => quoteLanguage(textOf(count)))).toEqual(["de", "en"]);
  // The language was told only by the quoted words.
  expect(type('" "ja"', { content: { t: "“Ich weiß es nicht" }, smartQuotes: "de" })).toBe(
    "“Ich weiß es nicht” „ja“",
  );
});
