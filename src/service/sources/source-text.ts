/** What a file or a page says. */
export type SourceText = {
  readonly pieces: readonly { readonly text: string; readonly page?: number }[];
  /** The work as a CSL-JSON item, without an id. */
  readonly work: { readonly title?: string; readonly [variable: string]: unknown };
};

export const isPdf = (bytes: Uint8Array): boolean =>
  Buffer.from(bytes.subarray(0, 1024)).includes("%PDF-", 0, "latin1");

/** The people of a line such as "By Ada Harrow and Tom Reed". A single word is taken for an institution. */
export function authorsOf(byline: string | null | undefined): readonly object[] {
  const line = (byline ?? "").replace(/^\s*by\s+/i, "").slice(0, 1000);
  return line
    .split(/\s*(?:;|&|\band\b)\s*/)
    .flatMap((part) => (/^[^,]+ [^,]+(,[^,]+\S [^,]+)+$/.test(part) ? part.split(",") : [part]))
    .map((name) => name.replace(/\s+/g, " ").trim())
    .filter(Boolean)
    .map((name) => {
      const [, family, given] = /^([^,]+), ?(.+)$/.exec(name) ?? [];
      if (family) return { family, given };
      const words = name.split(" ");
      return words.length > 1
        ? { family: words.at(-1), given: words.slice(0, -1).join(" ") }
        : { literal: name };
    });
}

/** From a date that begins with its year. */
export function issuedOf(date: string | null | undefined): { readonly issued?: object } {
  const [, ...parts] = /^(\d{4})(?:-?(\d\d)(?:-?(\d\d))?)?/.exec(date ?? "") ?? [];
  const numbers = parts.filter(Boolean).map(Number);
  return numbers.length > 0 ? { issued: { "date-parts": [numbers] } } : {};
}
