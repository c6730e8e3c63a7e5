import { readFileSync } from "node:fs";
import { createRequire } from "node:module";
import { dirname, join } from "node:path";
import { outlines, symbols } from "./glyphs";

const drawings = join(dirname(createRequire(import.meta.url).resolve("@tabler/icons/package.json")), "icons");

type Glyph = { readonly name: string; readonly drawing: string; readonly form: "line" | "bold" | "fill" };

const glyphs = (table: string): readonly Glyph[] =>
  table
    .trim()
    .split(/\s+/)
    .map((entry) => {
      const [name, drawing = name] = entry.split("=") as [string, string?];
      const form =
        /-fill$/.test(drawing) || /-fill$/.test(name) ? "fill" : /-bold$/.test(name) ? "bold" : "line";
      return { name, drawing: drawing.replace(/-(fill|bold)$/, ""), form };
    });

// Shown for every name that nobody drew.
const rabbit =
  '<path d="M9.5 12c-2 -2.5 -3.5 -6 -2.5 -9c2.5 .5 4 4.5 4 8.5" /><path d="M13 11.5c0 -4 1.5 -8 4 -8.5c1 3 -.5 6.5 -2.5 9" /><path d="M12 11.5c-4 0 -6 2.200 -6 5s2.5 4.5 6 4.5s6 -1.700 6 -4.5s-2 -5 -6 -5" /><path d="M10 15.5v.01" /><path d="M14 15.5v.01" /><path d="M11.5 18h1" />';

function drawingOf(name: string, form: "filled" | "outline"): string | undefined {
  if (name === "rabbit") return form === "outline" ? rabbit : undefined;
  try {
    const svg = readFileSync(join(drawings, form, `${name}.svg`), "utf8");
    const start = svg.indexOf(">", svg.indexOf("<svg")) + 1;
    return svg
      .slice(start, svg.lastIndexOf("</svg>"))
      .replace('<path stroke="none" d="M0 0h24v24H0z" fill="none" />', "")
      .replace(/\s*\n\s*/g, "");
  } catch {
    return undefined;
  }
}

/**
 * Lines take their colour and weight from the element that shows them, so that they keep one width at every
 * size. Filled shapes carry a line only where somebody asks for one.
 */
function symbol(id: string, { drawing, form }: Glyph): string {
  const filled = form === "fill" ? drawingOf(drawing, "filled") : undefined;
  const outline = drawingOf(drawing, "outline");
  if (filled === undefined && outline === undefined)
    throw new Error(`No drawing "${drawing}" for the icon ${id}`);
  const group = filled
    ? `<g fill="currentColor" style="stroke:var(--icon-stroke,none)">${filled}</g>`
    : form === "fill"
      ? `<g style="fill:currentColor;fill-opacity:.25">${outline}</g>`
      : form === "bold"
        ? `<g style="stroke-width:calc(var(--line,2)*1.35)">${outline}</g>`
        : outline;
  return `<symbol id="${id}" viewBox="0 0 24 24">${group}</symbol>`;
}

/** Every symbol of the sprite sheet by group, in the order in which the reference page shows them. */
export const symbolNames = (): readonly (readonly [group: string, names: readonly string[]])[] =>
  Object.entries(symbols).map(([group, table]) => [group, glyphs(table).map((glyph) => glyph.name)]);

/** The asset "/img/icons.svg": the client's own symbols, then the outline set in its three weights. */
export function iconSprite(): string {
  const own = Object.entries(symbols).flatMap(([group, table]) =>
    glyphs(table).map((glyph) => symbol(`${group}--${glyph.name}`, glyph)),
  );
  const set = glyphs(outlines).flatMap((glyph) => [
    symbol(`outline--${glyph.name}`, glyph),
    symbol(`outline--${glyph.name}-fill`, { ...glyph, form: "fill" }),
  ]);
  return `<svg xmlns="http://www.w3.org/2000/svg"><title>Icons</title>\n${[...own, ...set].join("\n")}</svg>\n`;
}
