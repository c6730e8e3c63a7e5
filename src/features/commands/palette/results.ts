import { event, type HandlerContext } from "@client/core/loop/events";
import { displayTitle } from "@client/core/records/script-records";
import { bibleDraft } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import { stepListOf } from "@client/shell/palette-steps";
import { fold, fuzzySearch } from "@client/ui/lists/fuzzy";
import { type Document, orderParagraphs, paragraphById } from "@model/document/paragraph";
import { itemDisplayText } from "@model/document/paragraph-text";
import { isSourceContent, notesPath } from "@model/notes/note-ops";
import { applicableCommands, applicableEntries } from "../applicable-commands";
import { type CommandEntry, keys } from "../command-entry";
import { allEntries } from "../command-groups";
import { isActive } from "../contexts";
import { shortcutChord } from "../shortcut-table";
import { bestScript, openScript } from "./scripts";
import { paletteQuery } from "./state";

type Context = Pick<HandlerContext, "state" | "text">;

export type PaletteRow = CommandEntry & {
  readonly descs: readonly string[];
  /** The description that was found, when it isn't the first. */
  readonly "matched-desc"?: string;
};

const DEFAULT_ROWS = 10;
const RECENT_ROWS = 5;

const isDescribed = (entry: CommandEntry): entry is PaletteRow => Boolean(entry.descs?.length);

/** Of entries with the same keys only the first would run by them. */
function dimRepeatedKeys(rows: readonly PaletteRow[]): readonly PaletteRow[] {
  const seen = new Set<string>();
  return rows.map((row) => {
    if (!row.key) return row;
    const chord = `${row["mod?"]} ${shortcutChord(row.key, row)}`;
    if (seen.has(chord)) return { ...row, "dimmed?": true };
    seen.add(chord);
    return row;
  });
}

function haystack(context: Context): readonly PaletteRow[] {
  const step = context.state.commands?.step;
  if (!step) return dimRepeatedKeys(applicableCommands(context, allEntries).filter(isDescribed));
  const choices = stepListOf(step)?.choices(context, step.params) ?? [];
  return choices.map(({ label, ...choice }) => ({ ...choice, descs: [label] }));
}

function withMatchedDesc(query: string, row: PaletteRow): PaletteRow {
  const found = fuzzySearch(query, row.descs, (desc) => desc).map(({ item }) => item);
  return found.includes(row.descs[0]!) ? row : { ...row, "matched-desc": found[0] };
}

/** One command may have several entries, for its several keys. Two scripts with one title are still two. */
function distinctCommands(rows: readonly PaletteRow[]): readonly PaletteRow[] {
  const seen = new Set<string>();
  return rows.filter(({ descs }) => !seen.has(descs.join("\n")) && seen.add(descs.join("\n")));
}

function noteRows({ state, text }: Context, query: string): readonly CommandEntry[] {
  if (!isActive(state, ":document")) return [];
  const notesOf = (document: Document | undefined, isInBible: boolean) =>
    orderParagraphs({ document }, notesPath)
      // An imported source has its text in a second note.
      .filter((note) => !isSourceContent(note))
      .map((note) => ({
        id: note.id,
        title: itemDisplayText((id) => paragraphById({ document }, id), note, { "return-blank?": true }),
        isInBible,
      }));
  const notes = [...notesOf(bibleDraft(state)?.document, true), ...notesOf(state.document, false)];
  return fuzzySearch(query, notes, ({ title }) => title).map(({ item: { id, title, isInBible } }) => ({
    icon: isInBible ? ":beats/bible" : ":cards/note",
    descs: [
      isInBible
        ? text("commands/open-bible-note", "Open note '%1' in bible", [title])
        : text("commands/open-note", "Open note '%1'", [title]),
    ],
    event: event(isInBible ? ":notes/open-bible-note" : ":notes/select", { id }),
  }));
}

function scriptRows(context: Context, query: string): readonly CommandEntry[] {
  const script = bestScript(context, query);
  if (!script) return [];
  const desc = context.text("commands/open-script", "Open script '%1'", [displayTitle(script, context.text)]);
  return [{ ...keys("Mod+o"), icon: ":desk/scripts", descs: [desc], event: openScript(script) }];
}

/** What can be done with any words. */
const queryRows = ({ text }: Context, query: string): readonly CommandEntry[] => [
  {
    ...keys("Mod+f"),
    contexts: [":document"],
    icon: ":sidebar/search",
    descs: [text("commands/search-for", "Search document for '%1'", [query])],
    event: event(":search/open", { term: query }),
  },
  {
    ...keys("Mod+r"),
    "required-contexts": [":ai-features?", ":drafts"],
    icon: ":ui/sparkle",
    descs: [text("commands/research", "Start AI assisted research for '%1'", [query])],
    event: event(":research/quick-start", { question: query }),
  },
  ...allEntries.flatMap((entry) =>
    entry["descs-fn"] ? [{ ...entry, descs: [entry["descs-fn"](query, text)] }] : [],
  ),
  {
    icon: ":ui/envelope",
    descs: [text("commands/contact-support", "Contact support about '%1'", [query])],
    event: event(":support/contact", { title: `I was looking for '${query}'` }),
  },
];

export const withLastUsed = ({ commands }: State, { descs: [name] }: PaletteRow): readonly string[] =>
  name === undefined
    ? (commands?.recent ?? [])
    : [name, ...(commands?.recent ?? []).filter((other) => other !== name)].slice(0, RECENT_ROWS);

/** Before anything is typed: what was used last, then what belongs most closely to the situation. */
function firstRows(state: State, rows: readonly PaletteRow[]): readonly PaletteRow[] {
  const offered = distinctCommands(rows.filter((row) => !row["hide?"]));
  const recent = (state.commands?.recent ?? []).flatMap(
    (name) => offered.find(({ descs }) => descs[0] === name) ?? [],
  );
  return [...recent, ...offered.filter((row) => !recent.includes(row))].slice(0, DEFAULT_ROWS);
}

/** Of a match whose letters stand together. */
const WHOLE = 0.55;

/** What the palette lists, in its order. */
export function paletteResults(context: Context): readonly PaletteRow[] {
  const query = paletteQuery(context.state);
  const step = context.state.commands?.step;
  const rows = haystack(context);
  if (query === "") return step ? rows : firstRows(context.state, rows);
  const titles = [
    ...(step?.name === ":scripts" ? [] : scriptRows(context, query)),
    ...noteRows(context, query),
  ];
  // Letters that are strewn over the name of a command mean none while a title has them together.
  const isTitle = !step && titles.some(({ descs: [desc = ""] = [] }) => fold(desc).includes(fold(query)));
  const found =
    step && stepListOf(step)?.isSearched
      ? rows
      : fuzzySearch(query, rows, ({ descs }) => descs, isTitle ? { threshold: WHOLE } : {}).map(({ item }) =>
          withMatchedDesc(query, item),
        );
  const made = [...titles, ...(step ? [] : queryRows(context, query))];
  return [
    ...(step ? found : distinctCommands(found)),
    ...applicableEntries(context.state, made).filter(isDescribed),
  ];
}
