import { lookup } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { type HoldsDocument, orderIds, type Paragraph } from "@model/document/paragraph";
import { type RichTextKey, richTextKeys } from "@model/document/paragraph-parts";
import { textToRichText } from "@model/document/paragraph-text";
import type { PlaceholderData } from "@model/document/placeholders";
import { renderPlaceholders } from "@model/document/placeholders";
import { type IdReplacements, replaceParagraphReferences } from "@model/document/replace-references";
import { emptyRichText, type Marks, type RichText } from "@model/document/rich-text";
import type { TemplateBeat } from "@model/document/structure-template";
import { insertHeadingsOps } from "@model/outline/beat-ops";
import { applyTextChange } from "../text/text-change";
import type { DocumentOperation, TextChange, TextEdit } from "../types";

/** The edits that fill the placeholders of a text, the last one first, so that positions stay right. */
function placeholderChange(value: RichText, data: PlaceholderData | null | undefined): TextChange {
  if (value.t.includes("\n")) return [];
  const marksAt = (position: number): Marks | undefined =>
    value.ms?.find(({ start, end }) => start <= position && position < end)?.marks;
  return Array.from(value.t.matchAll(/\{\{[^{}]*\}\}/g))
    .reverse()
    .flatMap(({ 0: written, index }): TextEdit[] => {
      const text = renderPlaceholders(written, data);
      if (text === written) return [];
      const m = marksAt(index);
      const marks = m && { m };
      return [{ p: index, d: written, ...marks }, ...(text ? [{ p: index, i: text, ...marks }] : [])];
    });
}

/** The paragraph with its placeholders filled, and what changed in each field. */
export function renderParagraphPlaceholders(
  data: PlaceholderData | null | undefined,
  paragraph: Paragraph,
): {
  readonly paragraph: Paragraph;
  readonly changes: readonly { readonly field: `:${RichTextKey}`; readonly change: TextChange }[];
} {
  let rendered = paragraph;
  const changes = richTextKeys(paragraph).flatMap((key) => {
    const value = paragraph[key];
    const change = value ? placeholderChange(value, data) : [];
    if (!value || change.length === 0) return [];
    rendered = { ...rendered, [key]: applyTextChange(value, change) };
    return [{ field: `:${key}` as const, change }];
  });
  return { paragraph: rendered, changes };
}

type OutlineTemplateOptions = {
  readonly replacements?: IdReplacements;
  /** The template brings its own text, so that no scene or heading is made for each beat. */
  readonly "skip-script-paragraphs?"?: boolean;
  readonly app?: string;
  readonly "mustache-data"?: PlaceholderData | null;
};

/** Puts a template's beats on the board and a scene or heading for each into the script. */
export function outlineFromTemplate(
  state: HoldsDocument,
  beats: readonly TemplateBeat[] | null | undefined,
  options: OutlineTemplateOptions,
): readonly DocumentOperation[] | undefined {
  if (!beats || beats.length === 0) return undefined;
  const { replacements, "mustache-data": data } = options;
  const isPlumetta = options.app === "plumetta";
  const render = (paragraph: Paragraph) => renderParagraphPlaceholders(data, paragraph).paragraph;

  const added = beats.map((beat) => {
    const { "scene-kind": sceneKind, ...fields } = beat;
    let paragraph: Paragraph = { content: emptyRichText, ...fields, kind: ":outline/beat" };
    if (isPlumetta && !paragraph.title?.t.trim()) {
      const { role, ...rest } = paragraph;
      paragraph = { ...rest, title: textToRichText(role) };
    }
    if (replacements) {
      const id = lookup(replacements, beat.id)?.id ?? beat.id;
      paragraph = {
        ...replaceParagraphReferences(paragraph, replacements, { "allow-missing-refs?": true }),
        id,
      };
    }
    return { beat: render(paragraph), sceneKind };
  });
  const insertBeats: DocumentOperation = [
    ":insert-paragraphs-after",
    {
      path: [":document", ":outline", ":beats"],
      "after-paragraph-id": null,
      paragraphs: added.map(({ beat }) => beat),
    },
  ];
  if (options["skip-script-paragraphs?"]) return [insertBeats];
  const paragraphs = added.map(({ beat, sceneKind }) =>
    render(
      newParagraph(sceneKind ?? (isPlumetta ? ":heading-1" : ":scene"), {
        ...(isPlumetta && beat.title && { content: { t: beat.title.t } }),
        "beat-id": beat.id,
        "auto-added?": true,
      }),
    ),
  );
  return [insertBeats, ...insertHeadingsOps(state, orderIds(state).at(-1), paragraphs).ops];
}
