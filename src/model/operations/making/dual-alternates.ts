import { childOrder, type HoldsDocument, orderParagraphs, type Paragraph } from "@model/document/paragraph";
import { isDialoguePart, spokenOf } from "@model/document/screenplay/dual-dialogue";
import { changeFields } from "@model/production/set-fields";
import type { DocumentOperation } from "../types";

declare module "@model/document/paragraph" {
  interface Paragraph {
    /** Of an alternate of a dual dialogue: it is a version of the right cue or speech. */
    readonly "right?"?: boolean;
  }
}

/** The paragraphs from the second speaker's cue on. */
function secondSpeech(paragraphs: readonly Paragraph[]): readonly Paragraph[] {
  const speech = paragraphs.findIndex(isDialoguePart);
  const cue = paragraphs.findIndex(({ kind }, index) => kind === ":character" && index > speech);
  return speech < 0 || cue < 0 ? [] : paragraphs.slice(cue);
}

export type Heir = { readonly heir: Paragraph; readonly "right?": true | null };

/** Gives a version of an old paragraph to its speaker's first new paragraph of its kind, or else to that speech. */
export function heirsAmong(
  old: readonly Paragraph[],
  fresh: readonly Paragraph[],
): (of: Paragraph, version: Paragraph) => Heir {
  const oldRight = secondSpeech(old);
  const freshRight = secondSpeech(fresh);
  const freshLeft = fresh.slice(0, fresh.length - freshRight.length);
  return (of, version) => {
    const isRight = of.kind === ":dual" ? version["right?"] : oldRight.includes(of);
    const side = isRight && freshRight.length > 0 ? freshRight : freshLeft;
    const heir = side.find(({ kind }) => kind === version.kind) ?? spokenOf(side)!;
    return { heir, "right?": isRight && heir.kind === ":dual" ? true : null };
  };
}

/** The new paragraphs with the alternates of the old ones. */
export function withAlternates(
  state: HoldsDocument,
  old: readonly Paragraph[],
  fresh: readonly Paragraph[],
): readonly [fresh: readonly Paragraph[], links: readonly DocumentOperation[]] {
  const heirOf = heirsAmong(old, fresh);
  const handed = old.flatMap((parent) =>
    orderParagraphs(state, childOrder(parent.id, ":alts")).map((alternate) => ({
      alternate,
      ...heirOf(parent, alternate),
    })),
  );
  return [
    fresh.map((each) => {
      const alts = handed.filter(({ heir }) => heir === each).map(({ alternate }) => alternate.id);
      return alts.length > 0 ? { ...each, alts } : each;
    }),
    handed.flatMap(({ alternate, heir, "right?": isRight }) =>
      changeFields(alternate, { "parent-id": heir.id, "right?": isRight }),
    ),
  ];
}
