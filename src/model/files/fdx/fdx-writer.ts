import { type Keyword, keys, lookup, nameOf } from "@model/data";
import {
  type DocumentFormat,
  effectiveFormat,
  paragraphFormat,
  upperCaseKinds,
} from "@model/document/document-format";
import type { ElementFormat } from "@model/document/element-kinds";
import { speltDocument } from "@model/document/letter-case";
import { withoutPageCuts } from "@model/document/page-cuts";
import {
  childOrder,
  type Document,
  orderParagraphs,
  type Paragraph,
  paragraphById,
} from "@model/document/paragraph";
import { nameOfBeat } from "@model/document/paragraph-text";
import {
  emptyRichText,
  joinRichTexts,
  type Marks,
  markSegments,
  type RichText,
} from "@model/document/rich-text";
import { breakDualDialogue } from "@model/document/screenplay/dual-dialogue";
import { formatSceneNumber } from "@model/document/screenplay/scene-number";
import { beatAndInboxOrder } from "@model/outline/outline";
import { cueEnding, printAnalysis } from "@model/print/lay-out-pages";
import { withoutEmptyEnd } from "@model/print/printed-document";
import { type Front, frontAsTyped, type PrintFacts } from "@model/print/templates";
import { element, type XmlElement, xmlText } from "../xml";
import { headerAndFooter, titlePage } from "./fdx-front";
import {
  changeColors,
  FDX_FONT,
  fdxColor,
  fdxElementNames,
  fdxPageSizes,
  fdxStyleString,
  fdxStyles,
  formatAttributes,
  plainParagraphSpec,
  styleNamesOf,
} from "./fdx-values";

declare module "@model/document/element-kinds" {
  interface ElementFormat {
    /** What FDX calls a kind of the writer's own. */
    readonly "fdx-type"?: string;
  }
}

const WHITE = "#FFFFFFFFFFFF";

const ownType = (format: ElementFormat | undefined) => format?.["fdx-type"] || format?.label;

/** A run of a formatted paragraph names its style only where that differs from the element's. */
function runStyle(marks: Marks, format: ElementFormat, isFormatted: boolean): string | undefined {
  const names = fdxStyles.filter(({ mark, flag }) => marks[mark] || (!isFormatted && format[flag]));
  const style = fdxStyleString(
    ...names.map(({ name }) => name),
    isFormatted && marks["upper-case"] && "AllCaps",
  );
  const usual = fdxStyleString(...styleNamesOf(format), format["upper-case?"] && "AllCaps");
  return isFormatted && style === usual ? undefined : style;
}

const backgroundOf = ({ highlight, del, ins }: Marks): string | undefined =>
  fdxColor(highlight === true ? "yellow" : highlight, 10) ??
  (del ? changeColors[0] : ins ? changeColors[1] : undefined);

function textRuns(value: RichText | undefined, kind: Keyword, format: ElementFormat, isFormatted: boolean) {
  const runs = markSegments((text, marks) => {
    const attributes = {
      Background: backgroundOf(marks),
      Color: fdxColor(marks["text-color"], 60),
      Style: runStyle(marks, format, isFormatted),
    };
    return element(
      "Text",
      attributes,
      upperCaseKinds.has(kind) || marks["upper-case"] ? text.toUpperCase() : text,
    );
  }, value ?? emptyRichText);
  return runs.length > 0 ? runs : [element("Text")];
}

function dualParagraph(dual: Paragraph): XmlElement {
  const speeches = breakDualDialogue(dual).map(({ kind, content }) =>
    element("Paragraph", { Type: fdxElementNames.get(kind) }, textRuns(content, kind, {}, false)),
  );
  return element("Paragraph", { id: dual["final-draft-id"] }, element("DualDialogue", {}, speeches));
}

type Beside = {
  readonly omittedScene?: readonly Paragraph[] | undefined;
  /** The name of the beat that begins here. */
  readonly beatTitle?: string | undefined;
  /** Stands behind the text. */
  readonly ending?: string;
};

function contentParagraphs(
  paragraph: Paragraph,
  format: DocumentFormat,
  { omittedScene = [], beatTitle, ending = "" }: Beside = {},
): XmlElement[] {
  const { kind, "scene-number": number, "right-content": right } = paragraph;
  if (kind === ":dual") return [dualParagraph(paragraph)];
  const own = paragraphFormat(format, paragraph);
  const Type = fdxElementNames.get(kind) ?? ownType(lookup(format.elements, kind)) ?? "Action";
  const runs = (value: RichText | undefined) => textRuns(value, kind, own, Boolean(paragraph["formatted?"]));
  const attributes = {
    ...formatAttributes(paragraph.format ?? {}),
    Number: number ? formatSceneNumber(number, lookup(format.elements, ":scene")) : undefined,
    Type,
    id: paragraph["final-draft-id"],
  };
  const omitted = omittedScene.flatMap((each) => contentParagraphs(each, format));
  const first = element(
    "Paragraph",
    attributes,
    beatTitle && element("SceneProperties", { Title: beatTitle }),
    runs(joinRichTexts(paragraph.content ?? emptyRichText, { t: ending })),
    omitted.length > 0 && element("OmittedScene", {}, omitted),
  );
  return right?.t ? [first, element("Paragraph", { Type }, runs(right))] : [first];
}

function elementSettings(kind: Keyword, { elements, page }: DocumentFormat): XmlElement {
  const format = lookup(elements, kind) ?? {};
  const width = { indent: format.indent ?? 0, "max-chars": format["max-chars"] ?? page["max-chars"] };
  return element(
    "ElementSettings",
    { Type: fdxElementNames.get(kind) ?? ownType(format) ?? nameOf(kind) },
    element("FontSpec", {
      AdornmentStyle: "0",
      Background: "#ffffff",
      Color: fdxColor(format["text-color"], 60) ?? "#000000",
      Font: FDX_FONT,
      RevisionID: "0",
      Size: 12,
      Style: fdxStyleString(format["upper-case?"] && "AllCaps", ...styleNamesOf(format)),
    }),
    element("ParagraphSpec", {
      ...plainParagraphSpec("1.50", "7.50"),
      ...formatAttributes({ ...format, ...width }),
    }),
  );
}

function pageLayout({ format }: Document): XmlElement {
  const paper = fdxPageSizes[format?.page?.type === ":a4" ? ":a4" : ":letter"];
  const spare = Math.max(0, paper.points - 12 * (format?.page?.lines ?? paper.lines));
  const top = Math.round(spare / 2);
  return element(
    "PageLayout",
    {
      BottomMargin: Math.round(spare - top),
      BreakDialogueAndActionAtSentences: "Yes",
      DocumentLeading: "Normal",
      FooterMargin: "36",
      HeaderMargin: "36",
      InvisiblesColor: "#808080808080",
      TopMargin: top,
      UsesSmartQuotes: "Yes",
    },
    element("PageSize", paper.size),
    element("AutoCastList", {
      AddParentheses: "Yes",
      AutomaticallyGenerate: "Yes",
      CastListElement: "Cast List",
    }),
  );
}

function beatItem(beat: Paragraph): XmlElement {
  const { id, content } = beat;
  const look = { AdornmentStyle: "0", Background: WHITE, Color: "#000000000000", Font: "Arial" };
  const text = element("Text", { ...look, RevisionID: "0", Size: "12", Style: "" }, content?.t);
  return element(
    "ListItem",
    { Color: WHITE, Id: id, Title: nameOfBeat(beat), Type: "Beat" },
    element("Content", {}, element("Paragraph", plainParagraphSpec("0.00", "3.21"), text)),
  );
}

function boards(beats: readonly Paragraph[]): XmlElement {
  const board = (Type: string, Width: string, Height: string, items: readonly XmlElement[] = []) =>
    element("DisplayBoard", { Height, ScrollOrigin: "0,0", Type, Width, ZoomLevel: "100.000" }, items);
  const places = beats.map(({ id }, k) =>
    element("Item", {
      Height: "100",
      Id: id,
      Left: 20 + 260 * (k % 4),
      Top: 20 + 120 * Math.floor(k / 4),
      Width: "240",
    }),
  );
  return element(
    "DisplayBoards",
    {},
    board("StoryMap", "2032", "55"),
    board("Beat", "24000", "10000", places),
  );
}

function fdxDocument(document: Document, script: PrintFacts["script"], front: Front): XmlElement {
  const state = { document, "env-info": { app: "kestranepro" } };
  const format = effectiveFormat(state);
  const analysis = printAnalysis(document, "kestranepro");
  const beats = orderParagraphs(state, null, beatAndInboxOrder(state));
  // A card may have no text yet, and goes along.
  const written = withoutEmptyEnd(withoutPageCuts(orderParagraphs(state)), (scene) => !!scene["beat-id"]);
  const content = written.flatMap((paragraph) => {
    const item = paragraph["placeholder-for-stash"];
    const beat = paragraphById(state, paragraph["beat-id"]);
    return contentParagraphs(paragraph, format, {
      omittedScene: item && withoutPageCuts(orderParagraphs(state, childOrder(item))),
      beatTitle: beat && nameOfBeat(beat),
      ending: cueEnding({ document, format, analysis }, paragraph),
    });
  });
  return element(
    "FinalDraft",
    { DocumentType: "Script", Template: "No", Version: 1 },
    titlePage(script, front),
    headerAndFooter(script, front),
    element("Content", {}, content),
    pageLayout(document),
    [...fdxElementNames.keys(), ...keys(document["custom-elements"])].map((kind) =>
      elementSettings(kind, format),
    ),
    element("ListItems", {}, beats.map(beatItem)),
    boards(beats),
  );
}

export const fdxXml = (document: Document, script: PrintFacts["script"], front = frontAsTyped): string =>
  xmlText(fdxDocument(speltDocument(document), script, front));
