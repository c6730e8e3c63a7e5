// Small things that stand within a sentence, however their page or file has made them.

/** Less is an icon, or counts the readers. */
const LEAST_PIXELS = 32;

export const isEmoji = (text: string): boolean =>
  /^(?:\p{Extended_Pictographic}|\p{Emoji_Component})+$/u.test(text) && /\P{ASCII}/u.test(text);

/** A picture that is a part of its sentence, such as an emoji: its description stands for it. */
export const isSignInText = (description: string, sides: readonly (string | null | undefined)[]): boolean =>
  isEmoji(description.trim()) ||
  sides.some(
    (side) => Number(/^\s*(\d+)(?:\.\d+)?(?:px)?\s*$/.exec(side ?? "")?.[1] ?? LEAST_PIXELS) < LEAST_PIXELS,
  );
