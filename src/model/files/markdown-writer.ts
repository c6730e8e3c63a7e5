import { headingKindOrder, listKinds } from "@model/document/element-kinds";
import { type HoldsDocument, type Paragraph, paragraphById } from "@model/document/paragraph";
import { emptyRichText, type Marks, type RichText } from "@model/document/rich-text";
import { formatSceneNumber } from "@model/document/screenplay/scene-number";
import { richTextToMarkdown } from "./markdown-inline";
import { hasScenePrefix } from "./markdown-reader";

export type MarkdownOptions = HoldsDocument & {
  /** Where the script's pictures are, without the last slash. */
  readonly "image-folder"?: string;
};

/** `number` counts the paragraphs of its kind that stand together. */
function pieceOf(
  options: MarkdownOptions,
  paragraph: Paragraph,
  previous: Paragraph | undefined,
  number: number,
) {
  const { kind } = paragraph;
  const format = paragraph.format ?? {};
  const implied: Marks = {
    b: format["bold?"] || null,
    i: format["italic?"] || null,
    u: format["underline?"] || null,
  };
  const inlineOf = (value: RichText | undefined) =>
    richTextToMarkdown(value ?? emptyRichText, implied, (id) => paragraphById(options, id)?.title?.t ?? "?");
  const isCentred = format.align === ":center";
  const centred = (text: string) => (isCentred ? `>${text}<` : text);
  const inline = inlineOf(paragraph.content);
  const plain = centred(paragraph.content?.t ?? "");
  const capitals = plain.toUpperCase();
  const newPage = format["page-break?"] ? "===\n\n" : "";
  const gap =
    (previous && listKinds.has(previous.kind) ? "" : "\n") + "    ".repeat(paragraph["indent-level"] ?? 0);
  const level = (headingKindOrder as readonly string[]).indexOf(kind) + 1;
  if (level > 0) return `\n${"#".repeat(level)} ${inline}`;
  switch (kind) {
    case ":general":
      return `\n${inline}`;
    case ":list":
      return `${gap}- ${inline}`;
    case ":list-numbered":
      return `${gap}${number}. ${inline}`;
    case ":list-check":
      return `${gap}- [${paragraph["checked?"] ? "x" : ""}] ${inline}`;
    case ":quote":
      return `\n> ${inline}`;
    case ":image":
      return `![${plain}](${options["image-folder"] ?? ""}/${paragraph["image-id"] ?? ""})`;
    case ":footnote":
      return `[^${number}]: ${inline}`;
    case ":scene": {
      const sceneNumber = paragraph["scene-number"];
      const ending = sceneNumber ? ` #${formatSceneNumber(sceneNumber)}#` : "";
      return `\n${newPage}${hasScenePrefix(plain) ? "" : "."}${capitals}${ending}`;
    }
    case ":action":
      return `\n${newPage}${inline === inline.toUpperCase() ? "!" : ""}${centred(inline)}`;
    case ":character":
    case ":shot":
      return `\n${newPage}${capitals}`;
    case ":dialogue":
      return newPage + centred(inline);
    case ":dual": {
      const [left, right] = [paragraph.character, paragraph["right-character"]].map(
        (cue) => cue?.t.toUpperCase() ?? "",
      );
      return `\n${left}\n${inline}\n\n${right} ^\n${inlineOf(paragraph["right-content"])}`;
    }
    case ":transition":
      return `\n${newPage}${capitals.endsWith("TO:") || isCentred ? "" : "> "}${capitals}`;
    case ":start-act":
      return `\n===\n\n>_${capitals}_<`;
    case ":end-act":
      return `\n>_${capitals}_<`;
    default:
      return (newPage && `\n${newPage}`) + [plain, paragraph["right-content"]?.t].filter(Boolean).join("\n");
  }
}

/** Markdown for the kinds of documents, the text form of screenplays for theirs. */
export function paragraphsToMarkdown(options: MarkdownOptions, paragraphs: readonly Paragraph[]): string {
  let number = 0;
  return paragraphs
    .map((paragraph, index) => {
      const previous = paragraphs[index - 1];
      number = previous?.kind === paragraph.kind ? number + 1 : 1;
      return pieceOf(options, paragraph, previous, number);
    })
    .join("\n");
}
