import { dict, lookup } from "@model/data";
import type { ElementFormat } from "@model/document/element-kinds";
import { orderParagraphs, type Paragraph } from "@model/document/paragraph";
import { parseNumberText } from "@model/document/screenplay/scene-number";
import { plainTextFile } from "@model/files/draft-text";
import { fdxXml } from "@model/files/fdx/fdx-writer";
import { documentOf, line, shown } from "@model/files/test-script";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import { omitScene, unOmitScene } from "@model/production/numbers";
import { expect, test } from "vitest";
import { documentOf as importedDocument } from "./imported-document";
import { readAnyFile, textOfBytes } from "./read-any-file";

const latin = (text: string) => Buffer.from(text, "latin1");

test.each([
  ["UTF-16 without its mark", Buffer.from("“Ça va?”\n", "utf16le"), "“Ça va?”\n"],
  ["UTF-8 with a broken letter", Buffer.concat([Buffer.from("“Łódź” "), latin("caf\xe9")]), "“Łódź” café"],
  ["French capitals and quotes", latin("\xabCAF\xc9\xbb \xe0 c\xf4t\xe9"), "«CAFÉ» à côté"],
  ["Windows in Polish", latin("G\xea\x9cl\xb9 ja\x9f\xf1, \xbf\xf3\xb3w."), "Gęślą jaźń, żółw."],
  [
    "Windows in German, with a few signs",
    latin("12 m\xb3 \xfcber gr\xfcner Stra\xdfe, sch\xf6n, s\xfc\xdf"),
    "12 m³ über grüner Straße, schön, süß",
  ],
  ["Windows in Russian", latin("\xcc\xe0\xec\xe0 \xec\xfb\xeb\xe0.\n"), "Мама мыла.\n"],
  [
    "Windows in Japanese",
    Buffer.from("89d48e7182aa8352815b8371815b82f082a282ea82e98142", "hex"),
    "花子がコーヒーをいれる。",
  ],
  [
    "Windows in Chinese",
    Buffer.from("d0a1c3f7d7dfbdf8b7bfbce4a3acbfb4bcfbd7c0c9cfb5c4d0c5a1a3", "hex"),
    "小明走进房间，看见桌上的信。",
  ],
  ["an old Mac", latin("Caf\x8e\rNo\r"), "Café\rNo\r"],
  ["an old Mac with quotes", latin("\xd2Don\xd5t WAIT\xc9\xd3\r"), "“Don’t WAIT…”\r"],
  ["Windows with a Mac's lines", latin("CAF\xc9\rRen\xe9\r"), "CAFÉ\rRené\r"],
  ["Windows with a Mac's lines and quotes", latin("\x93Don\x92t go.\x94\r"), "“Don’t go.”\r"],
])("a text in %s is read as it was written", (_, bytes, text) => expect(textOfBytes(bytes)).toBe(text));

test("a word processor's text has its scenes and speeches also without empty lines", async () => {
  const text =
    "Title: Low Water\nINT. HALL - DAY\nShe waits.\nANN\n(softly)\nBen?\nNobody comes.\nEXT. SEA - NIGHT\nWaves.";
  const { fields, paragraphs } = await readAnyFile("a.txt", Buffer.from(text), false);
  expect(fields?.title).toBe("Low Water");
  expect(shown(paragraphs)).toEqual([
    "scene: INT. HALL - DAY",
    "action: She waits.",
    "character: ANN",
    "parens: (softly)",
    "dialogue: Ben?",
    "action: Nobody comes.",
    "scene: EXT. SEA - NIGHT",
    "action: Waves.",
  ]);
});

test("a text with empty lines keeps its title page and what is shouted in it", async () => {
  const speech = "ANN\nTHE STORM HAS REACHED THE COAST\nAND THE HARBOUR IS CLOSED";
  const text = `Title: Low Water\n\nINT. STUDIO - DAY\n\n${speech}\n\n${speech}`;
  const { fields, paragraphs } = await readAnyFile("a.txt", Buffer.from(text), false);
  expect(fields?.title).toBe("Low Water");
  expect(paragraphs.map(({ kind }) => kind).slice(0, 4)).toEqual([
    ":scene",
    ":character",
    ":dialogue",
    ":dialogue",
  ]);
});

test("a text with empty lines and hardly a word spoken keeps its action", async () => {
  const text =
    "INT. HALL - DAY\n\nDust.\nTICK.\n\nThe door opens.\nA MAN\nin a coat.\n\nEXT. SEA - DAY\n\nWaves.\nTHE END";
  const { paragraphs } = await readAnyFile("a.txt", Buffer.from(text), false);
  expect(paragraphs.map(({ kind }) => kind)).not.toContain(":character");
});

test("an FDX file may hold signs that XML forbids", async () => {
  const typed = "Tom & Jerry&nbsp;run\x0b&#11;&#x1F;&#55357;&#56832;&#46;";
  const text = `\n <?xml version="1.0"?><FinalDraft><Content><Paragraph><Text>${typed}</Text></Paragraph></Content></FinalDraft>`;
  const { paragraphs } = await readAnyFile("a.fdx", Buffer.from(text), false);
  expect(shown(paragraphs)).toEqual(["action: Tom & Jerry&nbsp;run😀."]);
});

test("a dual dialogue comes in also from programs that write no paragraph around it", async () => {
  const said = (type: string, text: string) => `<Paragraph Type="${type}"><Text>${text}</Text></Paragraph>`;
  const speech = (name: string, text: string) => said("Character", name) + said("Dialogue", text);
  const dual = `<DualDialogue>${speech("ANN", "Yes.")}${speech("BEN", "No.")}</DualDialogue>`;
  const content = said("Action", "They turn.") + dual + said("Action", "Rain.");
  const text = `<FinalDraft><Content>${content}</Content></FinalDraft>`;
  const { paragraphs } = await readAnyFile("a.fdx", Buffer.from(text), false);
  expect(shown(paragraphs)).toEqual(["action: They turn.", "dual: ANN | Yes. | BEN | No.", "action: Rain."]);
});

test("a kind of the writer's own comes back from FDX with its name and look", async () => {
  const look: ElementFormat = { label: "Song", indent: 15, "max-chars": 30, "italic?": true };
  const document = documentOf([line(":song", "La la")], {
    "custom-elements": dict([[":song", look] as const]),
  });
  const file = await readAnyFile("a.fdx", Buffer.from(fdxXml(document, {})), false);
  const [song] = file.paragraphs;
  expect(lookup(file["custom-elements"], song!.kind)).toMatchObject(look);
  expect(song).toMatchObject({ content: { t: "La la" } });
});

test("an omitted scene goes through FDX with its number, and can be brought back", async () => {
  const heading = line(":scene", "INT. ATTIC", { "scene-number": parseNumberText("7") });
  const document = documentOf([heading, line(":action", "Dust."), line(":scene", "INT. HALL")]);
  const { operations } = omitScene({ document }, heading.id, [":document", ":paragraph-order"], new Date())!;
  const omitted = applyDocumentOperations({ document }, operations).document;
  const file = await readAnyFile("a.fdx", Buffer.from(fdxXml(omitted, {})), false);
  const read = importedDocument(file, { flavour: "kestranepro", accountId: "ann", title: "" });
  expect(shown(orderParagraphs({ document: read }))).toEqual(["scene 7: OMITTED", "scene: INT. HALL"]);
  const returning = unOmitScene({ document: read }, read.stash![0]!)!;
  const back = applyDocumentOperations({ document: read }, returning.operations);
  expect(shown(orderParagraphs(back))).toEqual(["scene 7: INT. ATTIC", "action: Dust.", "scene: INT. HALL"]);
});

test("an omitted scene keeps its own kinds, and the notes on it", async () => {
  const note = "<ScriptNote><Paragraph><Text>Too long?</Text></Paragraph></ScriptNote>";
  const cut = `<OmittedScene><Paragraph Type="Song"><Text>La la</Text>${note}</Paragraph></OmittedScene>`;
  const heading = `<Paragraph Type="Scene Heading"><Text>OMITTED</Text>${cut}</Paragraph>`;
  const text = `<FinalDraft><Content>${heading}</Content><ElementSettings Type="Song"/></FinalDraft>`;
  const { omitted, unprinted, ...file } = await readAnyFile("a.fdx", Buffer.from(text), false);
  const [[song]] = [...omitted!.values()] as [Paragraph[]];
  expect(lookup(file["custom-elements"], song!.kind)?.label).toBe("Song");
  expect(unprinted).toContain("Too long?");
});

test("notes on characters and notes without a place come in with the other notes", async () => {
  const said = (text: string) => `<Paragraph><Text>${text}</Text></Paragraph>`;
  const arcs = `<CharacterArcBeat Name="ANN">${said("She doubts.")}</CharacterArcBeat><CharacterArcBeat Name="BEN">He knows.</CharacterArcBeat><CharacterArcBeat Name="CAT"/>`;
  const heading = `<Paragraph Type="Scene Heading"><SceneProperties><SceneArcBeats>${arcs}</SceneArcBeats></SceneProperties><Text>INT. HALL</Text></Paragraph>`;
  const loose = `<UnanchoredScriptNotes><ScriptNote>${said("Too long?")}</ScriptNote></UnanchoredScriptNotes>`;
  const text = `<FinalDraft><Content>${heading}</Content>${loose}</FinalDraft>`;
  const { unprinted } = await readAnyFile("a.fdx", Buffer.from(text), false);
  expect(unprinted?.filter(Boolean)).toEqual([
    "INT. HALL",
    "ANN",
    "She doubts.",
    "BEN",
    "He knows.",
    "Too long?",
  ]);
});

test("a file named after its first heading has its title once", () => {
  const paragraphs = [
    line(":heading-1", "Low Water"),
    line(":general", "Boats."),
    line(":heading-1", "Night"),
  ];
  const read = (title: string) =>
    shown(
      orderParagraphs({
        document: importedDocument({ paragraphs }, { flavour: "plumetta", accountId: "ann", title }),
      }),
    );
  expect(read("low_water")).toEqual(["title: Low Water", "general: Boats.", "heading-1: Night"]);
  expect(read("Draft 3").slice(0, 2)).toEqual(["title: Draft 3", "heading-1: Low Water"]);
});

test("a script that was exported as plain text comes back with its speeches", async () => {
  const paragraphs = [
    line(":scene", "INT. MILL - DAY"),
    ...[line(":character", "ANN"), line(":dialogue", "Who is it?"), line(":action", "She goes.")],
    ...[line(":character", "ANN"), line(":dialogue", "Nobody.")],
  ];
  const text = plainTextFile({ document: documentOf(paragraphs) }, paragraphs);
  expect(shown((await readAnyFile("a.txt", Buffer.from(text), false)).paragraphs)).toEqual(shown(paragraphs));
});
