/** The colours of faces, carets and added words. */
export const writerColors = ["blue", "teal", "magenta", "green", "purple", "brown", "red", "taupe"] as const;

/** Somebody has this colour wherever no script gives them another. The grey one is left for those who choose it. */
export function colorOfWriter(accountId: string): string {
  const sum = [...accountId].reduce((total, letter) => total + letter.charCodeAt(0), 0);
  return writerColors[sum % (writerColors.length - 1)]!;
}
