/** What the library makes of a file, as far as it is read here. */
export type WordNode = {
  readonly type: string;
  readonly children?: readonly WordNode[];
  readonly value?: string;
  readonly styleName?: string | null;
  readonly styleId?: string | null;
  readonly numbering?: { readonly isOrdered: boolean; readonly level: string } | null;
  readonly alignment?: string | null;
  /** `end` names the list of an item, as `word-archive.ts` puts it there. */
  readonly indent?: {
    readonly start: string | null;
    readonly firstLine: string | null;
    readonly end: string | null;
  };
  readonly highlight?: string | null;
  /** The colour of the text, as `word-archive.ts` puts it there. */
  readonly font?: string | null;
  readonly verticalAlignment?: string | null;
  readonly href?: string;
  readonly checked?: boolean;
  readonly breakType?: string;
  readonly altText?: string;
  /** Of a footnote's or an endnote's marker. */
  readonly noteType?: string;
  readonly noteId?: string;
  /** Of a bookmark. */
  readonly name?: string;
  /** Of the reference to a comment. */
  readonly commentId?: string;
  /** On a text: those of the comments on it, parted by blanks. */
  readonly commentIds?: string;
  readAsBuffer?(): Promise<Buffer>;
} & { readonly [Style in "isBold" | "isItalic" | "isUnderline" | "isStrikethrough" | "isAllCaps"]?: boolean };

export const findAll = (nodes: readonly WordNode[] = [], ...types: readonly string[]): WordNode[] =>
  nodes.flatMap((node) => (types.includes(node.type) ? [node] : findAll(node.children, ...types)));
