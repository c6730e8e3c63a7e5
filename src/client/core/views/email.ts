const part = String.raw`[^\s@,;:<>()"\\]+`;
const address = String.raw`${part}@${part}\.${part}`;
const whole = new RegExp(`^${address}$`);

/** Whether a mail could go to it. */
export const isValidEmail = (text: string | null | undefined): boolean =>
  typeof text === "string" && text.length < 255 && whole.test(text);

/** The addresses in a list, a table or any other text. */
export const emailsIn = (text: string): string[] => text.split(/[\s,;:<>()"]+/).filter(isValidEmail);

/** An address as mail programs copy it, behind the name of its owner. */
const named = /(^|[\s;,])(?:"[^"\n]*"|[^"@\n;,<>])*<([^<>\s]+)>/g;

/** Of a spreadsheet's row, which has names and more in other cells, the addresses. */
const withoutOtherCells = (row: string): string =>
  (row.includes("\t") && emailsIn(row).join(" ")) || row.replaceAll("\t", " ");

/** The pieces of a typed or pasted list, valid or not. */
export const listedAddresses = (text: string): string[] =>
  text
    .split("\n")
    .map(withoutOtherCells)
    .join("\n")
    .replace(named, "$1$2 ")
    .split(/[ \n;,]+/)
    .filter((piece) => piece.trim() !== "");
