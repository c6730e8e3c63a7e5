export type XmlAttributes = { readonly [name: string]: string | number | undefined };
export type XmlNode = XmlElement | string;

export type XmlElement = {
  readonly name: string;
  readonly attributes: XmlAttributes;
  readonly children: readonly XmlNode[];
};

type Child = XmlNode | readonly XmlNode[] | false | null | undefined;

export const element = (
  name: string,
  attributes: XmlAttributes = {},
  ...children: readonly Child[]
): XmlElement => ({
  name,
  attributes,
  children: children.flatMap((child) => (child ? child : [])),
});

/** Control characters and half pairs, with one of which no reader would open the file. */
export const xmlSafe = (text: string): string =>
  text.replace(/[^\t\n\r\u0020-\ud7ff\ue000-\ufffd\u{10000}-\u{10ffff}]/gu, "");

const entities: Readonly<Record<string, string>> = { "&": "&amp;", "<": "&lt;", ">": "&gt;", '"': "&quot;" };
export const escaped = (text: string): string => xmlSafe(text).replace(/[&<>"]/g, (sign) => entities[sign]!);

/** Without an indent nothing is added between elements, as text with inline markup needs it. */
function written(node: XmlNode, indent: string | undefined): string {
  if (typeof node === "string") return escaped(node);
  const { name, attributes, children } = node;
  const given = Object.entries(attributes).filter(([, value]) => value !== undefined);
  const start = name + given.map(([key, value]) => ` ${key}="${escaped(String(value))}"`).join("");
  if (children.length === 0) return `<${start}/>`;
  if (indent === undefined || children.some((child) => typeof child === "string"))
    return `<${start}>${children.map((child) => written(child, undefined)).join("")}</${name}>`;
  const inner = `${indent}  `;
  return `<${start}>${children.map((child) => `\n${inner}${written(child, inner)}`).join("")}\n${indent}</${name}>`;
}

export const xmlText = (root: XmlElement, { isIndented = true } = {}): string =>
  `<?xml version="1.0" encoding="UTF-8"?>\n${written(root, isIndented ? "" : undefined)}\n`;

export const childrenOf = (parent: XmlElement | undefined, name?: string): XmlElement[] =>
  (parent?.children ?? []).filter(
    (child): child is XmlElement => typeof child !== "string" && (name === undefined || child.name === name),
  );

export const childAt = (
  parent: XmlElement | undefined,
  ...names: readonly string[]
): XmlElement | undefined => names.reduce((found, name) => childrenOf(found, name)[0], parent);

export const attributeOf = (owner: XmlElement | undefined, name: string): string | undefined =>
  owner?.attributes[name]?.toString();

export const ownText = ({ children }: XmlElement): string =>
  children.filter((child) => typeof child === "string").join("");
