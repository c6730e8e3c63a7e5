// Small things that stand within a sentence, however their page or file has made them.

/** Less is an icon, or an ornament. */
const LEAST_PIXELS = 32;

export const isEmoji = (text: string): boolean =>
  /^(?:\p{Extended_Pictographic}|\p{Emoji_Component})+$/u.test(text) && /\P{ASCII}/u.test(text);

/** The width and the height of a picture, as far as its page gives them. */
type Sides = readonly (string | undefined)[];

/** A style holds over the attribute, which pages without one have. */
export const sidesOf = (told: (name: string) => string | null | undefined): Sides =>
  ["width", "height"].map(
    (side) =>
      new RegExp(`(?:^|[\\s;])${side}:\\s*(\\d[\\w.]*)(?=\\s*(?:;|$))`).exec(told("style") ?? "")?.[1] ??
      (told(side) || undefined),
  );

export const pixelsOf = (side = ""): number => Number(/^\s*(\d+)(?:\.\d+)?(?:px)?\s*$/.exec(side)?.[1]);

/** A picture that nobody sees: it counts the readers or keeps things apart. */
export const isUnseen = (sides: Sides): boolean => sides.some((side) => pixelsOf(side) <= 1);

/** Formulas are measured by the letters around them. */
export const isFormula = ([, height = ""]: Sides): boolean => /^[\d.]+ex$/.test(height);

/**
 * Beside words such a picture is a part of their sentence, and its description stands for it: it is hardly higher than
 * they are. A long one needs a description for that.
 */
export const isSmall = ([width, height = width]: Sides, description = ""): boolean =>
  (pixelsOf(height) < LEAST_PIXELS || isFormula([width, height])) &&
  (description !== "" || !(pixelsOf(width) >= LEAST_PIXELS));
