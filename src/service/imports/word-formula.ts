// A formula of a Word file in one line that says the same: "∫_0^1 x/(x+1)".
import { shiftedNumber } from "@model/document/text-patterns";
import { attributeOf, childAt, childrenOf, type XmlElement, type XmlNode } from "@model/files/xml";
import { parsedXml } from "./xml-parser";

/** The signs over a letter that fonts also have by themselves. */
const accents: Readonly<Record<string, string>> = {
  "´": "\u0301",
  "¯": "\u0305",
  "‾": "\u0305",
  "^": "\u0302",
  "~": "\u0303",
  "→": "\u20d7",
  "˙": "\u0307",
};

const IS_BRACKETED = /^(?:\([^()]*\)|\[[^[\]]*\]|\{[^{}]*\}|\|[^|]*\||[⌊⌈⟨‖∥][^⌊⌈⟨‖∥]*[⌋⌉⟩‖∥])$/;

/** In brackets, unless it is read as one anyway. */
const grouped = (text: string): string =>
  /^[\p{L}\p{N}\p{M}.′]*$/u.test(text) || IS_BRACKETED.test(text) ? text : `(${text})`;

/** What is raised as a whole. */
const based = (text: string): string => (/[\s/+−=-]/.test(text) ? grouped(text) : text);

const under = (text: string): string => text && `_${grouped(text)}`;
const over = (text: string): string => text && `^${grouped(text)}`;
const shifted = (text: string, place: "superscript" | "subscript"): string =>
  /^\d+$/.test(text) ? shiftedNumber(text, place) : place === "superscript" ? over(text) : under(text);

const isUpright = (run: XmlNode): boolean =>
  typeof run !== "string" &&
  run.name === "m:r" &&
  childrenOf(childAt(run, "m:rPr")).some(
    (style) => style.name === "m:nor" || (style.name === "m:sty" && attributeOf(style, "m:val") === "p"),
  );

/** A word such as "sin" stands apart from the letters beside it. */
function inside(parent: XmlElement | undefined): string {
  const [first, ...others] = parent?.children ?? [];
  let [text, last] = [first ? lineOf(first) : "", first];
  for (const node of others) {
    const next = lineOf(node);
    const isApart = /\p{L}$/u.test(text) && /^\p{L}/u.test(next) && isUpright(last!) !== isUpright(node);
    text += isApart ? ` ${next}` : next;
    if (next) last = node;
  }
  return text;
}

/** Braces and signs over and under a text are set as its limits. */
function limited(text: string, limit: string, place: (text: string) => string): string {
  const mark = accents[limit] ?? /^(?:\p{M}|[⏜-⏡⎴⎵])$/u.exec(limit)?.[0];
  return mark ? grouped(text) + mark : text + place(limit);
}

/** Each by the name of its element. `part` gives the text of a child, `sign` what a setting says, if it is there. */
const forms: Readonly<
  Record<
    string,
    (
      part: (name: string) => string,
      sign: (name: string) => string | undefined,
      element: XmlElement,
    ) => string
  >
> = {
  "m:f": (part, sign) =>
    sign("type") === "noBar"
      ? `${part("num")}¦${part("den")}`
      : `${grouped(part("num"))}/${grouped(part("den"))}`,
  "m:rad": (part) => {
    const [degree, root] = [part("deg"), grouped(part("e"))];
    return /^\d*$/.test(degree)
      ? `${shifted(degree, "superscript")}√${root}`
      : `${root}^(1/${grouped(degree)})`;
  },
  "m:sSup": (part) => based(part("e")) + over(part("sup")),
  "m:sSub": (part) => based(part("e")) + under(part("sub")),
  "m:sSubSup": (part) => based(part("e")) + under(part("sub")) + over(part("sup")),
  "m:sPre": (part) => shifted(part("sup"), "superscript") + shifted(part("sub"), "subscript") + part("e"),
  "m:limLow": (part) => limited(part("e"), part("lim"), under),
  "m:limUpp": (part) => limited(part("e"), part("lim"), over),
  "m:nary": (part, sign) => `${sign("chr") ?? "∫"}${under(part("sub"))}${over(part("sup"))} ${part("e")}`,
  "m:func": (part) => `${part("fName")} ${part("e")}`,
  "m:d": (_, sign, element) =>
    (sign("begChr") ?? "(") +
    childrenOf(element, "m:e")
      .map(inside)
      .join(sign("sepChr") ?? "|") +
    (sign("endChr") ?? ")"),
  "m:acc": (part, sign) => {
    const mark = sign("chr") ?? "\u0302";
    return grouped(part("e")) + (accents[mark] ?? mark);
  },
  "m:bar": (part, sign) => grouped(part("e")) + (sign("pos") === "top" ? "\u0305" : "\u0332"),
  "m:groupChr": (part, sign) => grouped(part("e")) + (sign("chr") ?? "⏟"),
  "m:phant": (part, sign) => (/^(?:0|off|false)$/.test(sign("show") ?? "") ? "" : part("e")),
  // Equations below each other are set as one, too.
  "m:m": (_part, _sign, element) =>
    childrenOf(element, "m:mr")
      .map((row) => childrenOf(row, "m:e").map(inside).join(", "))
      .join("; ")
      .replace(/, (?=[=<>≤≥≈≡≠∼∝→⇒⇔])/g, ""),
  // There "&" is where the lines are aligned.
  "m:eqArr": (_part, _sign, element) =>
    childrenOf(element, "m:e")
      .map((line) => inside(line).replaceAll("&", ""))
      .join("; "),
};

function lineOf(node: XmlNode): string {
  if (typeof node === "string") return "";
  const { name, children } = node;
  if (name === "m:t") return children.join("").replaceAll("\u200b", "");
  if (name.endsWith("Pr") || name === "w:del") return "";
  const part = (child: string) => inside(childAt(node, `m:${child}`)).trim();
  const sign = (setting: string) => {
    const found = childAt(node, `${name}Pr`, `m:${setting}`);
    return found && (attributeOf(found, "m:val") ?? "");
  };
  return forms[name]?.(part, sign, node) ?? inside(node);
}

export const formulaLine = (formula: string): string => lineOf(parsedXml(formula) ?? "").trim();
