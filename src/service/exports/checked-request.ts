import { between, dictOf, isFlag, isIds, isText, recordOf, type Shape, setWith } from "@model/data/shapes";
import {
  type ExportRequest,
  exportAreas,
  exportDefaults,
  fontNames,
  hasFaultyRange,
} from "@model/files/export-form";
import { type Fields, refused } from "@service/requests/request-checks";

export const extensions = { ":pdf": "pdf", ":fdx": "fdx", ":docx": "docx", ":epub": "epub" } as const;
export type ServiceRequest = ExportRequest & { readonly format: keyof typeof extensions };

const isShort: Shape = (value) => typeof value === "string" && value.length <= 1000;
const oneOf =
  (...known: readonly unknown[]): Shape =>
  (value) =>
    known.includes(value);
const isNames = setWith(isText);
/** Dates can't be written with any other. */
function isLocale(value: unknown): boolean {
  try {
    return isShort(value) && new Intl.DateTimeFormat(String(value)) !== undefined;
  } catch {
    return false;
  }
}

const shapes: { readonly [Key in keyof ExportRequest]?: Shape } = {
  format: oneOf(...Object.keys(extensions)),
  "export-area": oneOf(...exportAreas),
  font: oneOf(...Object.keys(fontNames)),
  "change-colors": oneOf(":by-author", ":by-revision", ":by-blue", ":by-type", ":none", ":hide"),
  title: isShort,
  words: recordOf({}, isShort),
  character: isShort,
  watermark: isShort,
  "mov-mark": isShort,
  "tracking-base-id": isShort,
  "translation-id": isShort,
  "pages-from": between(-1e9, 1e9),
  "pages-to": between(-1e9, 1e9),
  "utc-offset": between(-24 * 60, 24 * 60),
  locale: isLocale,
  "selection-ids": isIds,
  "scene-ids": isIds,
  "collab-colors": dictOf(isText),
  "highlighted-characters": isNames,
  "tag-filter": recordOf({ tags: isNames }, isFlag),
  "export-settings": recordOf({ hidden: isNames, "section-toggles": recordOf({}, isNames) }),
  "title-page?": isFlag,
  "scene-numbers?": isFlag,
  "no-character-highlights?": isFlag,
  "simple-marks?": isFlag,
  "revision-indicators?": isFlag,
  "change-colors-blue?": isFlag,
  "unmark-ins?": isFlag,
  "hide-del?": isFlag,
  "comments?": isFlag,
  "include-alts?": isFlag,
  "outline?": isFlag,
  "export-inbox-beats?": isFlag,
};

/** Only the known keys, each with a value that the tables know: nothing of a request ever becomes a path. */
export function checkedRequest(fields: Fields): ServiceRequest {
  const given = Object.entries(shapes).flatMap(([key, fits]) => {
    const value = fields[key];
    if (value === undefined || value === null) return [];
    if (!fits(value)) throw refused(`This export is not known: its "${key}" can't be used.`);
    return [[key, value]];
  });
  const request: ServiceRequest = { ...exportDefaults, ...Object.fromEntries(given) };
  if (hasFaultyRange(request)) throw refused("This range of pages can't be exported.");
  return request;
}
