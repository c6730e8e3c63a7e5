// What a writer has set by a style, which may be based on others. The library knows only its name.
import { attributeOf, childAt, childrenOf, type XmlElement, xmlText } from "@model/files/xml";
import { parsedXml } from "./xml-parser";

type WordStyle = {
  /** Its own first, then those that it is based on. */
  readonly names: readonly string[];
  /** The marks of its words, as a run has them. */
  readonly marks: string;
  /** The list that its paragraphs belong to. */
  readonly list: string;
};

export type WordStyles = ReadonlyMap<string, WordStyle>;

/** No writer's styles are based on more of each other. */
const LONGEST_CHAIN = 20;

const markNames = ["w:b", "w:i", "w:u", "w:strike", "w:caps"];

const written = (element: XmlElement | undefined): string =>
  element
    ? xmlText(element, { isIndented: false })
        .replace(/^<\?.*?\?>\s*/, "")
        .trim()
    : "";

export function wordStyles(xml: string): WordStyles {
  const all = childrenOf(xml ? parsedXml(xml) : undefined, "w:style");
  const byId = new Map(all.map((style) => [attributeOf(style, "w:styleId") ?? "", style]));
  const said = (style: XmlElement, name: string) => attributeOf(childAt(style, name), "w:val");
  const chainOf = (id: string): readonly XmlElement[] => {
    const chain = new Set<XmlElement>();
    for (
      let style = byId.get(id);
      style && !chain.has(style) && chain.size < LONGEST_CHAIN;
      style = byId.get(said(style, "w:basedOn") ?? "")
    )
      chain.add(style);
    return [...chain];
  };
  return new Map(
    Array.from(byId.keys(), (id) => {
      const chain = chainOf(id);
      const nearest = (...path: readonly string[]) =>
        written(chain.flatMap((style) => childAt(style, ...path) ?? [])[0]);
      return [
        id,
        {
          names: chain.flatMap((style) => said(style, "w:name") ?? []),
          marks: markNames.map((name) => nearest("w:rPr", name)).join(""),
          list: nearest("w:pPr", "w:numPr"),
        },
      ];
    }),
  );
}

const STYLE = /<w:[rp]Style w:val="([^"<>]*)"\s*\/>/;

/** Gives words and items of lists themselves what their style says. What they say of their own comes first. */
export const withStyle = (properties: string, styles: WordStyles): string => {
  const style = styles.get(STYLE.exec(properties)?.[1] ?? "");
  if (!style) return properties;
  const isParagraph = properties.startsWith("<w:pPr");
  const inherited = isParagraph ? (properties.includes("<w:numPr>") ? "" : style.list) : style.marks;
  return inherited ? properties.replace(/<\/w:[rp]Pr>$/, (end) => inherited + end) : properties;
};
