import { type XmlElement, xmlSafe } from "@model/files/xml";
import { XmlElement as ParsedElement, parseXml, XmlText } from "@rgrove/parse-xml";

const elementOf = ({ name, attributes, children }: ParsedElement): XmlElement => ({
  name,
  attributes,
  children: children.flatMap((child): (XmlElement | string)[] =>
    child instanceof ParsedElement ? [elementOf(child)] : child instanceof XmlText ? [child.text] : [],
  ),
});

/** Throws at a text that isn't well formed. */
export function parsedXml(text: string): XmlElement | undefined {
  const { root } = parseXml(xmlSafe(text), { ignoreUndefinedEntities: true });
  return root ? elementOf(root) : undefined;
}
