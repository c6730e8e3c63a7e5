import { query, question } from "@client/core/views/queries";
import { useQuery } from "@client/core/views/view";
import type { Keyword } from "@model/data";
import type { Analysis } from "@model/document/analysis/analysis";
import { type Document, type Paragraph, paragraphById } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { characterList } from "@model/document/screenplay/characters";
import { scriptLanguage } from "@model/document/script-language";
import { titleCase } from "@model/document/text-patterns";
import { speakersOf } from "@model/table-read/reading";
import { providerOf, type TableReadExports } from "@model/table-read/voices";
import { type ReadSettings, readPath, settingsPath, type TableRead } from "./state";

declare module "@client/core/views/queries" {
  interface Queries {
    ":table-read/value": (key: Keyword) => unknown;
    ":table-read/current?": (id: ParagraphId) => boolean | undefined;
    ":table-read/script-exports": (scriptId: string) => TableReadExports | undefined;
    ":table-read/speakers": (id: ParagraphId) => readonly string[];
    ":table-read/cast": () => readonly CastMember[];
  }
}

/** A character's card, or only a name that speaks. */
export type CastMember = { readonly name: string; readonly card?: Paragraph };

query(":table-read/value", (key) => [...readPath, key]);
query(":table-read/current?", (id) => [...readPath, ":current-marks", id]);

query(":table-read/script-exports", (id) => ({
  remote: question(":table-read/script-exports", id),
  path: [":table-read/script-exports", id],
  "max-age": 30_000,
}));

query(":table-read/speakers", (id) => ({
  inputs: [question(":document"), question(":paragraph-raw", id)],
  derive: (document: Document | undefined, paragraph: Paragraph | undefined) =>
    paragraph ? speakersOf({ document }, paragraph) : [],
  "check-equals?": true,
}));

query(":table-read/cast", () => ({
  inputs: [question(":document"), question(":analysis/characters")],
  derive: (document: Document | undefined, characters: Analysis["characters"] | undefined) => {
    const language = scriptLanguage({ document });
    return characterList({ document, edit: { analysis: { characters } } }).map(({ id, name }) => {
      const card = paragraphById({ document }, id);
      return card ? { name: card.title?.t ?? "", card } : { name: titleCase(name, language) };
    });
  },
  "check-equals?": true,
}));

// Safe, both: these are the declared places of the values.
export const useRead = <Key extends keyof TableRead>(key: Key) =>
  (useQuery(":table-read/value", `:${key}`) ?? undefined) as TableRead[Key];

export function useReadSettings() {
  const path = settingsPath(useQuery(":edited-script-id"));
  const settings = (useQuery(":settings/value", path) ?? {}) as ReadSettings;
  const usual = useQuery(":settings/value", [":tts", ":provider"]);
  return { path, settings, provider: providerOf(settings.provider ?? usual) };
}

export function useExports() {
  const { exports = [], "running?": runs } =
    useQuery(":table-read/script-exports", useQuery(":edited-script-id") ?? "") ?? {};
  const isWaiting = useRead("waiting-export?");
  return {
    exports: exports.toSorted((a, b) => Number(b["inserted-at"]) - Number(a["inserted-at"])),
    isRunning: Boolean(runs || isWaiting),
  };
}
