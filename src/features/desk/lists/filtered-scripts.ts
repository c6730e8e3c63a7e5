import { topicProjectId } from "@client/core/records/desk-records";
import { editedAt, knownScript, type Script, studentOf } from "@client/core/records/script-records";
import type { Topic } from "@client/core/routes/topics";
import type { Account } from "@client/core/state/account";
import type { State } from "@client/core/state/state";
import { fuzzySearch } from "@client/ui/lists/fuzzy";
import { compareNames, size, values } from "@model/data";

/** The lists of the desk, each with a view state of its own. */
export type ScriptsViewKind = ":all" | (`:${string}` & {});

export type ScriptsView = {
  readonly query?: string | null;
  readonly "filter-id"?: ":all" | ":my" | ":others" | ":archived";
  readonly sort?: ":episode" | ":last-edited-at" | ":title";
  readonly listing?: ":list" | ":card" | ":kanban";
};

export type FilteredScripts = {
  readonly scripts: readonly Script[];
  readonly "total-count": number;
};

/** What the lists sort and find a script without a title by. */
export const UNTITLED = "Untitled";

/** How a list looks before the writer has chosen anything: the episodes of a series stand in their order. */
export const scriptsViewDefaults = (isPlumetta: boolean, kind: ScriptsViewKind): ScriptsView => ({
  "filter-id": ":all",
  sort: kind === ":projects" && !isPlumetta ? ":episode" : ":last-edited-at",
  listing: ":list",
});

type Inputs = {
  readonly kind: ScriptsViewKind;
  readonly "all?": boolean;
  readonly isPlumetta: boolean;
  readonly topic: Topic | undefined;
  readonly account: Account | null | undefined;
  readonly view: ScriptsView | undefined;
  readonly records: State["scripts"];
  readonly stubs: State["scripts/stale"];
};

const isNothing = (value: unknown): boolean => value === undefined || value === null;
const count = (many: Script["draft-ids"]): number =>
  isNothing(many) ? 0 : Array.isArray(many) ? many.length : size(many as object);

const byLastEdit = (a: Script, b: Script): number => editedAt(b) - editedAt(a);
const byTitle = (a: Script, b: Script): number => compareNames(a.title ?? "", b.title ?? "");

/** Episodes by their number; the others, by their subtitle, follow. The copies of an assignment all have the same one. */
function byEpisode(a: Script, b: Script): number {
  const [first, second] = [a, b].map((script) => {
    const episode = script.info?.episode;
    return isNothing(episode) || episode === "" || Number.isNaN(Number(episode))
      ? undefined
      : Number(episode);
  });
  if (first !== undefined && second !== undefined) return first - second;
  if (first === undefined && second === undefined)
    return compareNames(a.subtitle ?? "", b.subtitle ?? "") || byTitle(a, b);
  return first === undefined ? 1 : -1;
}

function isKnown(script: Script): boolean {
  if (!script.id) return false;
  return script["scripts/stale?"] ? Boolean(script["master-id"]) : count(script["draft-ids"]) > 0;
}

function isInView(script: Script, { kind, topic, account }: Inputs): boolean {
  if (kind === ":projects") return script["project-id"] === topicProjectId(topic);
  if (kind !== ":starred") return true;
  const pinned = account?.settings?.["pinned-script-ids"];
  return script.id !== undefined && new Set(pinned ?? []).has(script.id);
}

function passes(script: Script, filter: ScriptsView["filter-id"], accountId: string | undefined): boolean {
  if (filter === ":archived") return Boolean(script["archived?"]);
  if (script["archived?"]) return false;
  // A teacher has made the copies of all students.
  const isMine = script["created-by"] === accountId && !studentOf(script);
  return filter === ":my" ? isMine : filter !== ":others" || !isMine;
}

/** Copies of an assignment are also found and sorted by their students, whom the title then needn't name again. */
function withStudent(script: Script): Script {
  const student = studentOf(script);
  if (!student) return script;
  const { "assigned-to": _, ...info } = script.info ?? {};
  return { ...script, info, subtitle: [student, script.subtitle].filter(Boolean).join(" – ") };
}

/** The scripts that one list of the desk shows. */
export function filteredScripts(inputs: Inputs): FilteredScripts {
  const { kind, isPlumetta, account, records, stubs } = inputs;
  const view = { ...scriptsViewDefaults(isPlumetta, kind), ...inputs.view };
  const candidates = [...values(stubs)]
    .flatMap((stub) => (stub?.id && knownScript(records, stubs, stub.id)) || [])
    .filter((script) => isKnown(script) && isInView(script, inputs))
    .map((script) => (script.title ? script : { ...script, title: UNTITLED }));

  const isAll = inputs["all?"];
  const passing = isAll
    ? candidates
    : candidates.filter((script) => passes(script, view["filter-id"], account?.id));
  let shown = passing.map(withStudent);
  const text = isAll ? undefined : view.query?.trim();
  if (text) {
    // Both are shown as one name.
    const found = fuzzySearch(text, shown, ({ title, subtitle }) => [
      title,
      subtitle,
      [title, subtitle].filter(Boolean).join(" – "),
    ]);
    shown = found.map(({ item }) => item);
  }
  const sort = isAll ? undefined : view.sort;
  const order = sort === ":episode" ? byEpisode : sort === ":title" ? byTitle : byLastEdit;
  return {
    // The best match comes first, whatever the order of the list.
    scripts: text ? shown : shown.toSorted((a, b) => order(a, b) || byLastEdit(a, b)),
    "total-count": candidates.length,
  };
}
