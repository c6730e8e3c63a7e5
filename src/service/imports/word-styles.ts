// What a writer has set by a style, which may be based on others. The library knows only its name.
import type { Marks } from "@model/document/rich-text";
import { attributeOf, childAt, childrenOf, type XmlElement, xmlText } from "@model/files/xml";
import { parsedXml } from "./xml-parser";

type WordStyle = {
  /** Its own first, then those that it is based on. */
  readonly names: readonly string[];
  /** The marks of its words, as a run has them. */
  readonly marks: string;
  /** What its paragraphs say of themselves, by the names of the elements. */
  readonly layout: readonly (readonly [name: string, element: string])[];
  /** What marks all words of its paragraphs. */
  readonly paragraphMarks: Marks;
};

export type WordStyles = ReadonlyMap<string, WordStyle>;

/** No writer's styles are based on more of each other. */
const LONGEST_CHAIN = 20;

const markNames = ["w:b", "w:i", "w:u", "w:strike", "w:caps"];
const layoutNames = ["w:numPr", "w:pageBreakBefore", "w:pBdr", "w:ind", "w:jc"];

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
      const isOn = (name: string) => /^<[^"]+(?:"(?:1|true|on)"\s*)?\/>$/.test(nearest("w:rPr", name));
      return [
        id,
        {
          names: chain.flatMap((style) => said(style, "w:name") ?? []),
          marks: markNames.map((name) => nearest("w:rPr", name)).join(""),
          layout: layoutNames.map((name) => [name, nearest("w:pPr", name)] as const),
          paragraphMarks: { ...(isOn("w:b") && { b: true }), ...(isOn("w:i") && { i: true }) },
        },
      ];
    }),
  );
}

const STYLE = /<w:[rp]Style w:val="([^"<>]*)"\s*\/>/;

/** Gives words and paragraphs themselves what their style says. What they say of their own comes first. */
export const withStyle = (properties: string, styles: WordStyles): string => {
  const style = styles.get(STYLE.exec(properties)?.[1] ?? "");
  if (!style) return properties;
  if (!properties.startsWith("<w:pPr")) return properties.replace(/<\/w:rPr>$/, (end) => style.marks + end);
  const inherited = style.layout.flatMap(([name, element]) =>
    properties.includes(`<${name}`) ? [] : element,
  );
  return properties.replace(/^<[^<>]*>/, (start) => start + inherited.join(""));
};
