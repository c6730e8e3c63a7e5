// Small things that stand within a sentence, however their page or file has made them.

/** Less is an icon, or an ornament. */
const LEAST_PIXELS = 32;

export const isEmoji = (text: string): boolean =>
  /^(?:\p{Extended_Pictographic}|\p{Emoji_Component})+$/u.test(text) && /\P{ASCII}/u.test(text);

/** How a page gives the width and the height of a picture, as far as it does. */
type Sides = readonly (string | null | undefined)[];

export const pixelsOf = (sides: Sides): readonly number[] =>
  sides.flatMap((side) => {
    const [, pixels] = /^\s*(\d+)(?:\.\d+)?(?:px)?\s*$/.exec(side ?? "") ?? [];
    return pixels ? [Number(pixels)] : [];
  });

/** A picture that nobody sees: it counts the readers or keeps things apart. */
export const isUnseen = (sides: Sides): boolean => pixelsOf(sides).some((side) => side <= 1);

/** Beside words such a picture is a part of their sentence, and its description stands for it. */
export const isSmall = (sides: Sides): boolean => {
  const pixels = pixelsOf(sides);
  return pixels.length > 0 && pixels.every((side) => side < LEAST_PIXELS);
};
