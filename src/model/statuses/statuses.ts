import { conjDistinct, type Dict, indexBy, type Keyword, lookup, nameOf, put, remove } from "@model/data";
import type { PlainDate } from "@model/document/dates";
import type { Text } from "@model/texts/texts";

export type StatusKind = ":script" | ":beat" | ":draft";

export const statusKinds: readonly StatusKind[] = [":script", ":beat", ":draft"];

/** A text's key and its English wording. */
export type TextPair = readonly [key: Keyword, english: string];

export type Status = {
  /** Its id, which is unique only within its kind. */
  readonly status: Keyword;
  /** Translated until somebody has given it a name of their own. */
  readonly label: TextPair | string;
  readonly color?: Keyword | null;
  /** Beats only. */
  readonly icon?: ":ui/status_spinner" | ":ui/check";
};

type KindName = "script" | "beat" | "draft";

/** The statuses of a project, or of a script that has none. */
export type Statuses = { readonly [Name in KindName]: Dict<Keyword, Status> } & {
  readonly [Name in KindName as `${Name}-order`]: readonly Keyword[];
};

const scriptStatuses: readonly Status[] = [
  { status: ":outlining", label: [":status.script/outlining", "Outlining"], color: ":grape" },
  { status: ":writing", label: [":status.script/writing", "Writing"], color: ":yellow" },
  { status: ":feedback", label: [":status.script/feedback", "Feedback"], color: ":orange" },
  { status: ":editing", label: [":status.script/editing", "Editing"], color: ":blue" },
  { status: ":done", label: [":status/done", "Done"], color: ":green" },
];

const icon = ":ui/status_spinner";

const beatStatuses: readonly Status[] = [
  { status: ":not-started", label: [":status/not-started", "Not Started"], color: ":gray", icon },
  { status: ":in-progress", label: [":status/in-progress", "In Progress"], color: ":yellow", icon },
  { status: ":feedback-needed", label: [":status/needs-editing", "Feedback Needed"], color: ":blue", icon },
  { status: ":done", label: [":status/done", "Done"], color: ":green", icon: ":ui/check" },
];

const draftStatuses: readonly Status[] = [
  { status: ":needs-revision", label: [":status/needs-revision", "Needs revision"], color: ":red" },
  { status: ":in-progress", label: [":status/in-progress", "In progress"], color: ":yellow" },
  { status: ":needs-review", label: [":status/needs-review", "Needs review"], color: ":green" },
];

const byId = (table: readonly Status[]) => indexBy(({ status }) => status, table);
const idsOf = (table: readonly Status[]) => table.map(({ status }) => status);

const defaultStatuses: Statuses = {
  script: byId(scriptStatuses),
  beat: byId(beatStatuses),
  draft: byId(draftStatuses),
  "script-order": idsOf(scriptStatuses),
  "beat-order": idsOf(beatStatuses),
  "draft-order": idsOf(draftStatuses),
};

/** Those of a script: its project's, else its own, else the defaults. */
export const statusesOf = (
  ofProject: Partial<Statuses> | null | undefined,
  own?: Partial<Statuses> | null,
): Statuses => ({ ...defaultStatuses, ...(ofProject ?? own) });

export const statusOrder = (statuses: Statuses, kind: StatusKind): readonly Keyword[] =>
  statuses[`${nameOf(kind)}-order`];

export const findStatus = (
  statuses: Statuses,
  kind: StatusKind,
  id: Keyword | null | undefined,
): Status | undefined => (id && lookup(statuses[nameOf(kind)], id)) || undefined;

/** Those of one kind, in their order. */
export const statusList = (statuses: Statuses, kind: StatusKind): readonly Status[] =>
  statusOrder(statuses, kind).flatMap((id) => findStatus(statuses, kind, id) ?? []);

/** In English unless a way to translate is given. */
export const statusName = ({ label }: Status, text: Text = (_, english) => english): string =>
  typeof label === "string" ? label : text(nameOf(label[0]), label[1]);

const LONGEST_NAME = 100;

export const cutStatusName = (name: string): string => [...name.trim()].slice(0, LONGEST_NAME).join("");

export const newStatus = (kind: StatusKind, id: Keyword): Status => ({
  status: id,
  label: [":status/new", "New status"],
  color: ":gray",
  ...(kind === ":beat" && { icon }),
});

const withKind = (
  statuses: Statuses,
  kind: StatusKind,
  entries: Dict<Keyword, Status>,
  order: readonly Keyword[],
): Statuses => ({ ...statuses, [nameOf(kind)]: entries, [`${nameOf(kind)}-order`]: order });

/** Replaces the status with its id; a new one comes last. */
export function withStatus(statuses: Statuses, kind: StatusKind, entry: Status): Statuses {
  const order = statusOrder(statuses, kind);
  const entries = put(statuses[nameOf(kind)], entry.status, entry);
  return withKind(statuses, kind, entries, conjDistinct(order, entry.status));
}

export function withoutStatus(statuses: Statuses, kind: StatusKind, id: Keyword): Statuses {
  const order = statusOrder(statuses, kind).filter((other) => other !== id);
  return withKind(statuses, kind, remove(statuses[nameOf(kind)], id), order);
}

/** The wish may come from a window that is behind: unknown ids are skipped, and missing ones stay at the end. */
export function withStatusOrder(statuses: Statuses, kind: StatusKind, wished: readonly Keyword[]): Statuses {
  const known = statusOrder(statuses, kind);
  const order = new Set([...wished.filter((id) => known.includes(id)), ...known]);
  return withKind(statuses, kind, statuses[nameOf(kind)], [...order]);
}

/** Where a script stands. */
export type CurrentStatus = {
  readonly step?: Keyword | null;
  readonly deadline?: PlainDate | null;
  /** Ids of accounts. */
  readonly assigned?: readonly string[];
};

/** The people as they stand now, changed as a writer has changed those that were there when they began. */
export function joinedPeople(
  present: readonly string[],
  from: readonly string[],
  chosen: readonly string[],
): readonly string[] {
  const [there, known, wanted] = [new Set(present), new Set(from), new Set(chosen)];
  return [
    ...present.filter((person) => wanted.has(person) || !known.has(person)),
    ...chosen.filter((person) => !known.has(person) && !there.has(person)),
  ];
}

/** One change in a script's status history. */
export type StatusChange = CurrentStatus & {
  readonly id: string;
  readonly "script-id": string;
  readonly message: string;
  /** The step as it was then, for when it has been removed since. */
  readonly "step-entry"?: Status;
  readonly "created-by": string;
  readonly "inserted-at": Date;
  /** Counts the changes of one script from 0. */
  readonly serial: number;
};
