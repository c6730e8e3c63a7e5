export type SourcePiece = {
  /** Of a picture: what is said of it. */
  readonly text: string;
  readonly page?: number;
  /** The address of a picture. */
  readonly picture?: string;
};

/** What a file or a page says. */
export type SourceText = {
  readonly pieces: readonly SourcePiece[];
  /** The work as a CSL-JSON item, without an id. */
  readonly work: { readonly title?: string; readonly [variable: string]: unknown };
};

export const isPdf = (bytes: Uint8Array): boolean =>
  Buffer.from(bytes.subarray(0, 1024)).includes("%PDF-", 0, "latin1");
