import type { Dict, Keyword } from "@model/data";
import type { OrderPath, Paragraph } from "@model/document/paragraph";
import type { ParagraphId, RichText } from "@model/document/rich-text";
import { insertOp, type Operations } from "@model/outline/beat-ops";

/** A run of rewrites of one paragraph by the assistant. */
export type EditSession = {
  readonly id: string;
  readonly "inserted-at": Date;
  readonly label: string;
  readonly "initial-richtext"?: RichText;
};

declare module "@model/document/paragraph" {
  interface Paragraph {
    readonly "ai-edit-sessions"?: Dict<string, EditSession | null>;
    /** What all its sessions produced; each of these names its own. */
    readonly "session-alts"?: readonly ParagraphId[];
    readonly "session-id"?: string;
  }
}

/** Where a paragraph's alternates stand, or the results of its sessions. */
export const alternatesOrder = (id: ParagraphId, sessionId?: string | null): OrderPath => [
  ":document",
  ":paragraphs",
  id,
  sessionId ? ":session-alts" : ":alts",
];

/** By the line that they are of. */
export type Alternates = ReadonlyMap<ParagraphId, readonly Paragraph[]>;

/** Gives new lines their alternates. */
export const alternatesOps = (lines: readonly Paragraph[], alternates: Alternates | undefined): Operations =>
  lines.flatMap(({ id }) => {
    const own = alternates?.get(id) ?? [];
    return own.length > 0 ? [insertOp(alternatesOrder(id), null, own)] : [];
  });

type AltInstruction = {
  readonly id: Keyword;
  readonly label: string;
  readonly instruction: string;
  readonly "style-guide?"?: boolean;
};

const aiAltInstructions: readonly AltInstruction[] = [
  { id: ":quirky", label: "Quirky", instruction: "Make it sound quirky and casual." },
  { id: ":angry", label: "Angrier", instruction: "Make the speaking person sound angry." },
  { id: ":active-voice", label: "Active voice", instruction: "Put the quote in the active voice." },
  { id: ":formal", label: "Formal", instruction: "Put the quote in formal language." },
  { id: ":casual", label: "Casual", instruction: "Make it sound friendly and casual." },
  { id: ":longer", label: "Longer", instruction: "Make it longer." },
  { id: ":clarify", label: "Clarify", instruction: "Edit it for clarity." },
  { id: ":remove-filler", label: "Remove filler", instruction: "Cut the filler words." },
  { id: ":shorten", label: "Shorten", instruction: "Make it shorter." },
  {
    id: ":flesh-out",
    label: "Flesh-out",
    instruction: "You are a writer's assistant. Turn the fragments into fully formed prose.",
    "style-guide?": true,
  },
  {
    id: ":synonym",
    label: "Synonym",
    instruction:
      "You are an editorial assistant. Replace the word or phrase marked by <selected> with a synonym. Keep the meaning, return the full paragraph and change the rest as little as possible.",
  },
  {
    id: ":paraphrase",
    label: "Paraphrase",
    instruction:
      "You are an editorial assistant. Paraphrase the paragraph, or the part marked by <selection> if there is one. Keep the meaning fully, but change structure and wording. A quotation with a footnote loses its quotation marks and keeps the footnote.",
    "style-guide?": true,
  },
];

/** Those that menus offer. */
export const altPresets = aiAltInstructions.slice(2);

export const aiAltInstruction = (id: unknown): AltInstruction | undefined =>
  aiAltInstructions.find((each) => each.id === id);
