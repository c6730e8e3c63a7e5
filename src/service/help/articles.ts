import { type HelpArticle, helpArticles } from "@model/help/articles";
import { appName } from "@model/product/build";
import markdownIt from "markdown-it";

/** A file begins with these, each on a line of its own. */
type Heading = {
  readonly title: string;
  /** Its name in the outline set. */
  readonly icon: string;
  /** Not shown: the words by which people look for it. */
  readonly description: string;
  /** The only product that it is for. */
  readonly only?: string;
};

export type Article = Heading & { readonly name: HelpArticle; readonly html: string };

const files = import.meta.glob<string>("./articles/*.md", { query: "?raw", import: "default", eager: true });

const parser = markdownIt({ html: false, typographer: true });

const anchorOf = (heading: string): string =>
  heading
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]+/gu, "-")
    .replace(/^-|-$/g, "");

parser.renderer.rules.heading_open = (tokens, index) =>
  `<${tokens[index]!.tag} id="${anchorOf(tokens[index + 1]?.content ?? "")}">`;

/** What stands between "::: Kestrane" and ":::" is for that product alone. */
const forProduct = (text: string, product: string): string =>
  text.replace(/^::: (\w+)\n([\s\S]*?)^:::\n/gm, (_, only: string, inner: string) =>
    only === product ? inner : "",
  );

function read(name: HelpArticle, product: string): Article {
  const file = forProduct(files[`./articles/${name}.md`]!, product);
  const [, head = "", text = ""] = /^---\n([\s\S]*?)\n---\n([\s\S]*)$/.exec(file)!;
  const fields = Object.fromEntries(head.split("\n").map((line) => line.split(/: (.*)/).slice(0, 2)));
  // Safe: the files are our own, and a test reads them all.
  return { ...(fields as Heading), name, html: parser.render(text) };
}

export const articlesFor = (product: string): readonly Article[] =>
  helpArticles.map((name) => read(name, product)).filter(({ only }) => !only || only === product);

let known: readonly Article[] | undefined;

/** Those of this product, in their order. */
export function articles(): readonly Article[] {
  known ??= articlesFor(appName);
  return known;
}
