import { type Dict, dict, type Keyword, keys, lookup, newId } from "@model/data";
import { draftBeatIds } from "./beat-links";
import type { HoldsFormat, StoredFormat } from "./document-format";
import type { ElementFormat } from "./element-kinds";
import { type NoteCategory, sortedCategories } from "./note-categories";
import {
  childOrder,
  type HoldsDocument,
  orderIds,
  orderParagraphs,
  type Paragraph,
  paragraphById,
} from "./paragraph";
import { allRichTextKeys, richTextKeys } from "./paragraph-parts";
import { footnoteIds } from "./paragraph-text";
import { type PlaceholderData, placeholderNames } from "./placeholders";
import {
  type CopyOptions,
  type IdReplacements,
  replaceMarkReferences,
  replaceParagraphReferences,
} from "./replace-references";
import {
  deleteText,
  emptyRichText,
  type ParagraphId,
  type RichText,
  stripAuthorMarks,
  stripRevisionMarks,
} from "./rich-text";

/** Of a script's info what templates take over. */
export type ScriptInfo = {
  readonly page?: unknown;
  readonly "title-page"?: unknown;
  readonly notes?: { readonly categories?: Dict<string, NoteCategory> } | null;
};

/** The format of a document with what its writer set up for it. */
export type TemplateFormat = StoredFormat & {
  readonly "user-settings"?: {
    readonly "key-bindings"?: unknown;
    readonly "next-kinds"?: Dict<Keyword, Keyword>;
  };
  readonly "custom-elements"?: Dict<Keyword, ElementFormat>;
};

export type FormatTemplate = {
  readonly format: TemplateFormat;
  readonly info: Pick<ScriptInfo, "page" | "title-page">;
};

type OwnSettings = {
  readonly "key-bindings"?: Dict<string, unknown>;
  readonly "next-kinds"?: { readonly custom?: Dict<string, Dict<Keyword, Keyword>> };
};

/** The keys of elements, and what follows them, as an account has them in one script. */
export function elementSettings(
  settings: OwnSettings | null | undefined,
  scriptId: string,
): TemplateFormat["user-settings"] {
  const keyBindings = lookup(settings?.["key-bindings"], scriptId);
  const nextKinds = lookup(settings?.["next-kinds"]?.custom, scriptId);
  return {
    ...(keyBindings !== undefined && { "key-bindings": keyBindings }),
    ...(nextKinds && { "next-kinds": nextKinds }),
  };
}

type HoldsScript = HoldsFormat & {
  readonly edit?: { readonly draft?: { readonly "script-id"?: string | null } | null } | null;
  readonly scripts?: Dict<string, { readonly info?: ScriptInfo | null }>;
  readonly "current-account"?: { readonly settings?: OwnSettings | null } | null;
};

/** The format of the open script as a template; nothing when none is open. */
export function templateFromDocument(state: HoldsScript): FormatTemplate | undefined {
  const scriptId = state.edit?.draft?.["script-id"];
  if (!scriptId) return undefined;
  const customElements = state.document?.["custom-elements"];
  const info = lookup(state.scripts, scriptId)?.info;
  return {
    format: {
      // As it is stored: what follows from the page and from the kinds goes on following from them.
      ...state.document?.format,
      "user-settings": elementSettings(state["current-account"]?.settings, scriptId),
      ...(customElements && { "custom-elements": customElements }),
    },
    info: {
      ...(info?.page !== undefined && { page: info.page }),
      ...(info?.["title-page"] !== undefined && { "title-page": info["title-page"] }),
    },
  };
}

/** A paragraph with what it holds written inside it. */
export type InlinedParagraph = Partial<Omit<Paragraph, "paragraph-order">> & {
  readonly id: ParagraphId;
  readonly paragraphs?: readonly InlinedParagraph[];
};

/** A beat of a template; one of a screenplay has a role in the story in place of a title. */
export type TemplateBeat = Partial<Paragraph> & {
  readonly id: ParagraphId;
  readonly "scene-kind"?: Keyword;
};

export type StructureTemplate = {
  readonly beats?: readonly TemplateBeat[];
  readonly notes?: readonly InlinedParagraph[];
  readonly "note-categories"?: readonly NoteCategory[];
  readonly "note-id"?: ParagraphId;
  readonly "main-order"?: readonly Paragraph[];
  /** Those of the text, with what they cite. */
  readonly footnotes?: readonly InlinedParagraph[];
  readonly format?: TemplateFormat;
  readonly "mustache-data"?: PlaceholderData;
};

declare module "./paragraph" {
  interface Paragraph {
    readonly "key-beat?"?: boolean;
    readonly "act-name"?: string | null;
    readonly sequence?: { readonly name?: string | null } | null;
    /** What a beat is for in the structure of a story. */
    readonly role?: string | null;
    readonly "pinned?"?: boolean;
    readonly "source-type"?: Keyword;
    readonly "base-script-id"?: string;
    readonly "source-image-id"?: string;
    readonly "template-origin-id"?: string;
  }
}

/** The beats that the script follows, in its order. Their acts begin at the beats with an act name. */
function outlineInActOrder(state: HoldsFormat): readonly Paragraph[] {
  const linked = new Set(draftBeatIds(state));
  return [...linked].flatMap((id) => paragraphById(state, id) ?? []);
}

type StructureOptions = CopyOptions & {
  readonly "include-outline?"?: boolean;
  readonly "include-content?"?: boolean;
  readonly "include-notes?"?: boolean;
  readonly "include-main-order?"?: boolean;
  readonly "include-format?"?: boolean;
  readonly "script-info"?: ScriptInfo | null;
  readonly "set-note-id?"?: boolean;
  readonly "note-id"?: ParagraphId;
  readonly "template-origin-id"?: string;
  readonly "script-id"?: string;
  readonly app?: string;
};

const BEAT_FIELDS = ["info", "key-beat?", "act-name", "sequence", "word-target"] as const;

const NOTE_FIELDS = [
  "title",
  "color",
  "info",
  "note-type",
  "source-type",
  "source",
  "source-id",
  "category-id",
  "card-id",
  "pinned?",
  // Of a source: what is cited of it.
  "zotero-item",
  "metadata",
] as const;

const CHILD_FIELDS = [
  "kind",
  "content",
  "format",
  "indent-level",
  "image-id",
  "source-paragraph-ids",
  "zotero-item",
  "metadata",
  "prompt-key",
  "page",
  "pages",
  "checked?",
  "source-content-id",
  "info",
  "template-origin-id",
  "dims-px",
  "dims-printed",
] as const;

const FOOTNOTE_FIELDS = ["kind", "content", "reference/kind", "reference-ids"] as const;

const REFERENCE_FIELDS = [
  "kind",
  "reference-id",
  "reference/kind",
  "locator-kind",
  "prefix",
  "locator",
  "suffix",
  "zotero-item",
  "metadata",
] as const;

/** A script's own numbers, locks, versions and talks with the assistant are no business of another one. */
const SCRIPT_FIELDS = [
  "alts",
  "session-alts",
  "ai-edit-sessions",
  "pattern",
  "pattern-data",
  "translations",
  "tts",
  "dialogue-number",
  "breakdown-status",
  "scene-number",
  "temp-scene-number",
  "locked-page",
  "lock-split-from",
  "edited?",
  "un-marked?",
  "del-after?",
  "int-id",
  "final-draft-id",
] as const;

/** A star that leads nowhere would be in the way. */
const withoutStrayMarkers = (state: HoldsDocument, text: RichText): RichText =>
  (text.ms ?? [])
    .filter(({ marks }) => marks.footnote && !paragraphById(state, marks.footnote))
    .reduceRight((rest, { start, end }) => deleteText(rest, start, end - start), text);

const select = <Key extends keyof Paragraph>(paragraph: Paragraph, names: readonly Key[]) =>
  Object.fromEntries(
    names.flatMap((name) => (paragraph[name] === undefined ? [] : [[name, paragraph[name]]])),
  ) as Partial<Pick<Paragraph, Key>>;

/** Copies the parts of a document that make a template, everything under new ids. */
export function copyDocumentWithIds(state: HoldsScript, options: StructureOptions): StructureTemplate {
  const isPlumetta = options.app === "plumetta";
  const categories = sortedCategories(options["script-info"]?.notes?.categories);
  const replacements: IdReplacements = dict(
    [...keys(state.document?.paragraphs), ...categories.map(({ id }) => id)].map(
      (id) => [id, { id: newId() }] as const,
    ),
  );
  const copyId = (id: ParagraphId): ParagraphId => lookup(replacements, id)?.id ?? newId();
  const copy = (paragraph: Paragraph): Paragraph => ({
    ...replaceMarkReferences(replaceParagraphReferences(paragraph, replacements, options), replacements),
    id: copyId(paragraph.id),
  });

  /** The service puts the id of the original picture back when it stores the template. */
  const withOwnImage = <Item extends Partial<Paragraph>>(item: Item): Item =>
    item.kind !== ":image" || !item["image-id"] || item["template-origin-id"]
      ? item
      : {
          ...item,
          "base-script-id": options["script-id"],
          "source-image-id": item["image-id"],
          "image-id": newId(),
          "template-origin-id": options["template-origin-id"],
        };

  const inlineChildren = (
    containerId: ParagraphId,
    seen: readonly ParagraphId[],
  ): readonly InlinedParagraph[] =>
    orderParagraphs(state, childOrder(containerId))
      .filter(({ id }) => !seen.includes(id))
      .map((child) => {
        const copied = copy(child);
        const item = withOwnImage({ ...select(copied, CHILD_FIELDS), id: copied.id });
        if (!child["paragraph-order"]) return item;
        return { ...item, paragraphs: inlineChildren(child.id, [...seen, child.id]) };
      });

  const sceneKinds = new Map(
    orderParagraphs(state).flatMap(({ kind, "beat-id": id }) => (id ? [[id, kind] as const] : [])),
  );
  const copyBeat = (beat: Paragraph): TemplateBeat => {
    const copied = copy(beat);
    const sceneKind = sceneKinds.get(beat.id);
    const title = beat.title?.t ?? "";
    return {
      ...select(copied, BEAT_FIELDS),
      id: copied.id,
      content: (options["include-content?"] && copied.content) || emptyRichText,
      ...(sceneKind && { "scene-kind": sceneKind }),
      ...(isPlumetta ? { title: { t: title } } : { role: beat.role || title.trim() || "Structure role" }),
      ...(options["include-notes?"] && copied["note-id"] && { "note-id": copied["note-id"] }),
    };
  };

  const copyLine = (paragraph: Paragraph): Paragraph => {
    const texts = richTextKeys(paragraph).flatMap((field) => {
      const text = paragraph[field];
      return text ? [[field, withoutStrayMarkers(state, text)] as const] : [];
    });
    const copied: { -readonly [Key in keyof Paragraph]: Paragraph[Key] } = withOwnImage(
      copy({ ...paragraph, ...Object.fromEntries(texts) }),
    );
    for (const name of SCRIPT_FIELDS) delete copied[name];
    if (!options["include-outline?"]) delete copied["beat-id"];
    for (const field of richTextKeys(copied)) {
      const text = copied[field];
      if (text) copied[field] = stripAuthorMarks(stripRevisionMarks(text));
    }
    return copied;
  };

  const beats = options["include-outline?"] ? outlineInActOrder(state).map(copyBeat) : undefined;
  const notes = options["include-notes?"]
    ? orderIds(state, [":document", ":notes"]).flatMap((id) => {
        const note = paragraphById(state, id);
        if (!note) return [];
        const copied = copy(note);
        return [{ ...select(copied, NOTE_FIELDS), id: copied.id, paragraphs: inlineChildren(id, [id]) }];
      })
    : undefined;
  const text = options["include-main-order?"]
    ? orderParagraphs(state).filter((paragraph) => !paragraph["placeholder-for-stash"])
    : undefined;
  const lines = text?.map(copyLine);
  const footnotes = orderParagraphs(state, null, footnoteIds(text ?? [])).map((footnote) => {
    const copied = copyLine(footnote);
    const references = orderParagraphs(state, childOrder(footnote.id)).map((reference) => ({
      ...select(reference, REFERENCE_FIELDS),
      id: copyId(reference.id),
    }));
    return {
      ...select(copied, FOOTNOTE_FIELDS),
      id: copied.id,
      ...(references.length > 0 && { paragraphs: references }),
    };
  });
  const noteId = options["set-note-id?"] ? options["note-id"] : undefined;
  const format = options["include-format?"] ? templateFromDocument(state)?.format : undefined;
  const names = [...(beats ?? []), ...(notes ?? []), ...(lines ?? []), ...footnotes].flatMap(namesIn);

  return {
    ...(beats && { beats }),
    ...(notes && { notes }),
    ...(categories.length > 0 && {
      "note-categories": categories.map((category) => ({ ...category, id: copyId(category.id) })),
    }),
    ...(noteId && { "note-id": copyId(noteId) }),
    ...(lines && { "main-order": lines }),
    ...(footnotes.length > 0 && { footnotes }),
    ...(format && { format }),
    ...(names.length > 0 && { "mustache-data": dict(names.map((name) => [name, ""] as const)) }),
  };
}

/** The placeholders in everything that a copied item says. */
const namesIn = (item: TemplateBeat | InlinedParagraph): readonly string[] => [
  ...allRichTextKeys.flatMap((field) => placeholderNames(item[field]?.t ?? "")),
  ...("paragraphs" in item ? (item.paragraphs ?? []).flatMap(namesIn) : []),
];
