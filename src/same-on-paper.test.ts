// What a page says of itself, every list, paper and file says, too.
import { dict, type Keyword, lookup, setOf } from "@model/data";
import { analyseDocument } from "@model/document/analysis/analyse-document";
import { tempSceneNumbersOf } from "@model/document/analysis/analysis-readers";
import { mergeAnalysis } from "@model/document/analysis/merge-analysis";
import type { ElementFormat } from "@model/document/element-kinds";
import { headerFooterPlaceholders, type PageSettings } from "@model/document/lines/headers-footers";
import { orderParagraphs } from "@model/document/paragraph";
import { parseNumberText } from "@model/document/screenplay/scene-number";
import type { OutlineToggle } from "@model/files/export-form";
import { fdxXml } from "@model/files/fdx/fdx-writer";
import { fountainTitlePage } from "@model/files/fountain-front";
import { documentToMarkdown } from "@model/files/markdown-writer";
import { outlineData } from "@model/files/outline-data";
import { documentOf, line } from "@model/files/test-script";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import { printAnalysis } from "@model/print/lay-out-pages";
import { printScript } from "@model/print/print-script";
import { frontOf } from "@model/print/templates";
import { taggingsByScene } from "@model/production/breakdown";
import { changelogBetween } from "@model/production/distribution";
import { lockPages } from "@model/production/page-locks";
import { scriptReport } from "@model/production/reports";
import { sceneTargets } from "@model/production/shot-targets";
import { sceneNumberText } from "@model/schedule/lookups";
import { publishedScenes } from "@model/schedule/publishing/scenes";
import type { Sheet } from "@model/schedule/types";
import { expect, test } from "vitest";

const scene = (name: string, number?: string) => [
  line(":scene", `INT. ${name} - DAY`, number ? { "scene-number": parseNumberText(number) } : {}),
  line(":action", `${name} waits.`),
];

test.each([
  [":pre-sub", ["6", "A7", "B7", "7"]],
  [":post-sub", ["6", "6A", "6B", "7"]],
] as const)(
  "a scene has one number wherever it stands, in the style %s",
  (style, [six, between, next, seven]) => {
    const paragraphs = [
      ...scene("SIX", "6"),
      ...scene("BETWEEN", "A7"),
      ...scene("NEW"),
      ...scene("SEVEN", "7"),
    ];
    const format = { elements: dict<Keyword, ElementFormat>([[":scene", { "numbers-format": style }]]) };
    const document = documentOf(paragraphs, { format });
    const breakdown = taggingsByScene([], { document });
    const analysis = mergeAnalysis(null, analyseDocument({ document }, { "analyzer?": true }));
    const sheets = publishedScenes(document, [], breakdown).map(({ fields }) =>
      sceneNumberText(fields as Sheet),
    );
    const shots = sceneTargets({ document }, breakdown, "", tempSceneNumbersOf(analysis));
    expect(sheets).toEqual([six, between, next, seven]);
    expect(shots.map(({ heading }) => heading.split(" ")[0])).toEqual(sheets);
    const settings = { "scene-numbers?": true };
    const print = printScript({
      app: "kestranepro",
      now: new Date(),
      "revision-name": {},
      script: {},
      document,
      settings,
    });
    expect(JSON.stringify(print.sheets)).toContain(`"${between}"`);
    expect(fdxXml(document, {})).toContain(`Number="${between}"`);
    expect(documentToMarkdown({ document }, orderParagraphs({ document }))).toContain(`#${between}#`);
    expect(changelogBetween(documentOf([]), document)).toContain(`${between} INT. BETWEEN`);
  },
);

test("a scene that runs over a page says so, and has no number there that isn't assigned yet", () => {
  const long = () => Array.from({ length: 30 }, () => line(":action", "Nothing happens."));
  const document = documentOf([...scene("SIX", "6"), ...long(), ...scene("NEW"), ...long()]);
  const script = { info: { page: { "show-continued?": true } } };
  const seams = (hasNumbers: boolean) => {
    const settings = { "scene-numbers?": hasNumbers };
    const facts = { script, settings, now: new Date(), "revision-name": {} };
    const { sheets } = printScript({ ...facts, app: "kestranepro", document });
    const texts = sheets.map((sheet) =>
      sheet.flatMap((item) => (item.kind === "line" ? item.runs.map(({ text }) => text) : [])),
    );
    return texts.map((all) => all.filter((text) => /^(\d+\w?|\(?CONTINUED[:)])$/.test(text)));
  };
  expect(seams(true)).toEqual([["6", "(CONTINUED)"], ["6", "CONTINUED:", "(CONTINUED)"], ["CONTINUED:"]]);
  expect(seams(false)).toEqual([["(CONTINUED)"], ["CONTINUED:", "(CONTINUED)"], ["CONTINUED:"]]);
});

test("no paper or file leaves a placeholder in braces, and the title page names the revision", () => {
  const all = { t: [...headerFooterPlaceholders.keys()].join(" ") };
  const script = {
    title: "Low Water",
    info: {
      page: { "first-header-page": 0, header: { left: all }, footer: { right: all } },
      "title-page": { source: all, "contact-left": all, contact: all },
    },
  };
  const document = documentOf(scene("SIX"));
  const settings = { "title-page?": true };
  const now = new Date("2027-04-20T12:00:00Z");
  const facts = { script, settings, now, "revision-name": { color: "pink", label: "Pink 2" } };
  const { sheets } = printScript({ ...facts, app: "kestranepro", document });
  const files = {
    pdf: sheets
      .flat()
      .flatMap((item) => (item.kind === "line" ? item.runs : []))
      .map(({ text }) => text)
      .join(" "),
    fdx: fdxXml(document, script, frontOf(facts)),
    fountain: fountainTitlePage(script, frontOf(facts)),
  };
  for (const [name, text] of Object.entries(files)) {
    expect(text, name).not.toMatch(/\{\{|\}\}/);
    expect(text, name).toMatch(/Pink 2\s+Rev\./);
    expect(text, name).toContain("(04/20/2027)");
  }
});

test("a page has one number in its header, in lists, reports and comments, and intro pages have none", () => {
  const paragraphs = Array.from({ length: 4 }, (_, k) => [
    ...scene(`ROOM ${k}`),
    ...Array.from({ length: 25 }, () => line(":action", "Nothing happens.")),
  ]).flat();
  const document = documentOf(paragraphs);
  const page = { offset: 2, "first-header-page": 0 };
  const script = { info: { page } };
  const headings = paragraphs.filter(({ kind }) => kind === ":scene");
  const message = { author: "Ines", date: new Date(), text: "Cut this?" };
  const threads = headings.map(({ id }) => ({
    id,
    "paragraph-id": id,
    quote: "",
    tags: [],
    messages: [message],
  }));
  const facts = { script, settings: { "comments?": true }, now: new Date(), "revision-name": {} };
  const { sheets } = printScript({ ...facts, app: "kestranepro", document, threads });
  const texts = sheets
    .flat()
    .flatMap((item) => (item.kind === "line" ? item.runs : []))
    .map(({ text }) => text);
  expect(texts.filter((text) => /^\d\.$/.test(text))).toEqual(["1.", "2."]);
  const analysis = printAnalysis(document, "kestranepro");
  const { scenes } = scriptReport(document, analysis, page);
  expect(scenes.map((each) => each["page-number"])).toEqual(["", "", "1", "2"]);
  const listed = texts.join(" ").match(/Intro page|Page \d+/g);
  expect(listed).toEqual(["Intro page", "Intro page", "Page 1", "Page 2"]);
  const source = { document, analysis, "page-settings": page };
  const form = { "section-toggles": { scenes: setOf<OutlineToggle>([":show-page-number"]) } };
  const outlined = outlineData(source, form, false).scenes.map(
    ({ facts }) => /Page \d+/.exec(facts.join())?.[0],
  );
  expect(outlined).toEqual(["Page 1", "Page 2"]);
});

test.each<readonly [string, PageSettings, readonly [from: number, to: number], readonly string[]]>([
  ["new pages come with the one before them", {}, [2, 3], ["2.", "2A.", "2B.", "3."]],
  ["a page stands for those that are gone", {}, [5, 6], ["4-5.", "6."]],
  ["intro pages don't count", { offset: 2 }, [1, 2], ["1.", "2."]],
])("a range has the pages with these numbers: %s", (_, settings, [from, to], numbers) => {
  const lines = Array.from({ length: 7 * 27 }, (_, k) => line(":action", `Line ${k}.`));
  const loose = { document: documentOf(lines) };
  const locking = lockPages(loose);
  if (locking.status !== ":locked") throw new Error("The pages were not locked.");
  const { document } = settings.offset ? loose : applyDocumentOperations(loose, locking.operations);
  const pageOfLine = (id: string) => lookup(document.paragraphs, id)?.["locked-page"]?.base;
  const paragraphs = orderParagraphs({ document }).flatMap((each, k, all) => {
    if (pageOfLine(each.id) === 4) return [];
    const isNewBehind = pageOfLine(each.id) === 1 && pageOfLine(all[k + 1]!.id) === 2;
    return isNewBehind ? [each, ...Array.from({ length: 50 }, () => line(":action", "New."))] : [each];
  });
  const page = { ...settings, "first-header-page": 0 };
  const { sheets } = printScript({
    app: "kestranepro",
    now: new Date(),
    "revision-name": {},
    script: { info: { page } },
    document: documentOf(paragraphs, { production: document.production }),
    settings: { "export-area": "pages", "pages-from": from, "pages-to": to },
  });
  const texts = sheets.map((sheet) =>
    sheet.flatMap((item) => (item.kind === "line" ? item.runs.map(({ text }) => text) : [])),
  );
  expect(texts.map((all) => all.find((text) => /^\d\S*\.$/.test(text)))).toEqual(numbers);
});
