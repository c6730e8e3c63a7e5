/*
 * Draws the icons of the glyph tables in one sheet, each with its id as a tooltip. The ids are
 * worked out from the tables, so a glyph added there appears here too.
 */
import { outlines, symbols } from "@client/ui/icons/glyphs";
import { Icon } from "@client/ui/icons/Icon";

export const title = "Icons";
export const place = 140;
export const columns = 12;

/**
 * Entries are separated by white space and the name ends at the first "=": "bell=x" gives "bell".
 * Trimming avoids an empty entry at either end.
 */
const names = (table: string) =>
  table
    .trim()
    .split(/\s+/)
    .map((entry) => entry.split("=")[0]);

/**
 * The order of the replacements matters. A group "a-b_c" first becomes "a.b_c", then "a.b-c"; the
 * other way round, its underscore would end up as a dot.
 */
const ids = Object.entries({ ...symbols, phosphor: outlines }).flatMap(([group, table]) =>
  names(table).map((name) => `:${group.replaceAll("-", ".").replaceAll("_", "-")}/${name}` as const),
);

export default function Icons() {
  return (
    <div className="icon-sheet">
      {ids.map((id) => (
        <span key={id} title={id}>
          <Icon icon={id} size={20} color=":muted" />
        </span>
      ))}
    </div>
  );
}
