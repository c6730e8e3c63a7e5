import { type Dict, type Id, lookup, type ValueSet } from "@model/data";
import type { PageSettings, TemplateText } from "@model/document/lines/headers-footers";
import type { DraftId } from "@model/document/paragraph";
import type { PathOperation } from "@model/operations/types";
import type { ScriptProduction } from "@model/production/revisions";
import type { ProjectProduction } from "@model/production/types";
import type { CurrentStatus, Statuses } from "@model/statuses/statuses";
import { setKeysAt } from "../state/set-at";
import type { State } from "../state/state";
import type { Text } from "../views/translation";

export type ScriptId = Id<"script">;
export type ProjectId = Id<"project">;
export type FolderId = Id<"folder">;

export type CustomTag = {
  readonly id: string;
  readonly label?: string;
  readonly color?: string;
  readonly "deleted-at"?: Date | number | null;
};

export type TitlePageInfo = {
  readonly [Flag in `${"title" | "subtitle"}/${"bold?" | "underline?"}`]?: boolean | null;
} & { readonly [Box in "source" | "contact-left" | "contact"]?: TemplateText | null } & {
  readonly "image-id"?: string | null;
  /** The script under which the image was uploaded; a copy of a script keeps it. */
  readonly "image-script-id"?: ScriptId | null;
};

export type ScriptInfo = {
  readonly page?: PageSettings | null;
  readonly "title-page"?: TitlePageInfo | null;
  /** The line above the author on the title page. */
  readonly "written-by"?: string | null;
  /** Names that nest with "/". */
  readonly tags?: readonly string[];
  readonly "bible?"?: boolean;
  /** The address of the student who writes this copy of an assignment. */
  readonly "assigned-to"?: string;
  readonly "schedule?"?: boolean;
  readonly episode?: number | string | null;
  readonly notes?: { readonly categories?: Dict<string, unknown> };
  readonly production?: ScriptProduction;
  /** They count only while the script has no project. */
  readonly statuses?: Partial<Statuses> | null;
  readonly [key: string]: unknown;
};

/** A script as the service describes it, or the shorter entry of the desk while the whole record isn't loaded. */
export type Script = {
  readonly id?: ScriptId;
  readonly title?: string | null;
  readonly subtitle?: string | null;
  readonly genre?: string | null;
  readonly logline?: string | null;
  /** The author. */
  readonly "written-by"?: string | null;
  readonly "master-id"?: DraftId;
  readonly "draft-ids"?: readonly DraftId[] | ValueSet<DraftId>;
  /** For its admins: the copies that are not published, which only their writers open. */
  readonly "hidden-draft-ids"?: readonly DraftId[];
  /** Of all that are not merged yet. */
  readonly "copy-count"?: number;
  /** The maker of each copy that is neither published nor merged. */
  readonly "unmerged-by"?: readonly string[];
  readonly "project-id"?: ProjectId | null;
  readonly "folder-id"?: FolderId | null;
  /** The signed-in account's; missing when only single drafts are shared with it. */
  readonly role?: string | null;
  /** How much of it the account has: its whole project, the script, or single drafts. */
  readonly "access-level"?: ":project" | ":script" | ":draft";
  readonly "comments-count"?: number;
  readonly "deleted-at"?: Date | null;
  readonly "created-by"?: Id<"account">;
  readonly "archived?"?: boolean | null;
  readonly "last-edited-at"?: Date | number | null;
  readonly "tag-ids"?: readonly string[];
  readonly "review-ids"?: readonly string[];
  /** Of the grants: one account may have several. */
  readonly "collab-ids"?: readonly string[];
  /** With another account. */
  readonly "shared?"?: boolean;
  readonly "current-status"?: CurrentStatus | null;
  readonly showrunner?: boolean;
  readonly info?: ScriptInfo;
  /** The breakdown tags of its project, which who was given only the script can't fetch. */
  readonly "project-production"?: ProjectProduction;
  /** Its categories and statuses still come from there. */
  readonly "project-deleted?"?: boolean;
  /** Only a schedule has it: the name stands on its papers, also for who was given nothing else of the project. */
  readonly "project-name"?: string;
  readonly "scripts/stale?"?: boolean;
  readonly "remote/loading?"?: boolean;
};

declare module "../state/state" {
  interface State {
    /** Null where one was forgotten, as after its deletion. */
    readonly scripts?: Dict<ScriptId, Script | null>;
    /** The desk's shorter entries. */
    readonly "scripts/stale"?: Dict<ScriptId, Script>;
  }
}

export const editedAt = (script: Script): number => Number(script["last-edited-at"] ?? 0);

export const hasDraft = (script: Script, id: DraftId | undefined): id is DraftId =>
  id !== undefined && [...(script["draft-ids"] ?? [])].includes(id);

/** Where the writer left off, if that was in this script; else the main draft, if they may see it. */
export const draftToOpen = (script: Script, lastDraftId: DraftId | undefined): DraftId | undefined =>
  [lastDraftId, script["master-id"], ...(script["draft-ids"] ?? [])].find((id) => hasDraft(script, id));

/** The service names the schedule and the bible of each project alike. */
export function scriptName({ title, info }: Script, text: Text): string {
  if (info?.["schedule?"] && title === "Schedule") return text("schedule", "Schedule");
  if (info?.["bible?"] && title === "Season Outline & Bible")
    return text("desk/bible", "Season Outline & Bible");
  return title?.trim() || text("untitled", "Untitled");
}

/** For the teachers in its project: the student whose copy it is, under the typed address. Theirs may be another. */
export const studentOf = (script: Script): string | undefined =>
  sharedProjectId(script) && script.info?.["assigned-to"];

/** The copies of an assignment also have one title in a folder, so a teacher's files say whose they are. */
export const fileNameOf = (script: Script | undefined, title = script?.title): string =>
  [title?.trim() || "untitled", script && studentOf(script)].filter(Boolean).join("-");

/** The copies of an assignment have one title until their students change it, so a teacher is told whose they are. */
export const nameWithStudent = (script: Script, text: Text): string =>
  [scriptName(script, text), studentOf(script)].filter(Boolean).join(" – ");

export const displayTitle = (script: Script, text: Text): string =>
  [nameWithStudent(script, text), script.subtitle?.trim()].filter(Boolean).join(" – ");

/** The whole record if it is loaded, else the desk's entry. */
export const knownScript = (
  records: State["scripts"],
  stubs: State["scripts/stale"],
  id: ScriptId,
): Script | undefined => [lookup(records, id), lookup(stubs, id)].find((script) => script?.id) ?? undefined;

export const findScript = (state: State, id: ScriptId): Script | undefined =>
  knownScript(state.scripts, state["scripts/stale"], id);

/** The project of a script, for whoever may ask for it. */
export const sharedProjectId = (script: Script | null | undefined): ProjectId | undefined =>
  (script?.["access-level"] === ":project" && script["project-id"]) || undefined;

/** Changes a script's record and its entry on the desk, as far as they are there. */
export const changeScriptOps = (state: State, id: ScriptId, changes: Script): readonly PathOperation[] =>
  (["scripts", "scripts/stale"] as const)
    .filter((root) => lookup(state[root], id)?.id)
    .flatMap((root) => setKeysAt([`:${root}`, id], changes));

const STAND_IN = "review-";

/** A reviewer may not fetch the script. While a review is shown, a record made of it stands in the script's place. */
export const standInScriptId = (reviewId: string): ScriptId => STAND_IN + reviewId;
export const isStandInScript = (id: ScriptId | undefined): boolean => Boolean(id?.startsWith(STAND_IN));

export const editedScriptId = (state: State): ScriptId | undefined => state.edit?.draft?.["script-id"];

export function editedScript(state: State): Script | undefined {
  const id = editedScriptId(state);
  return (id && lookup(state.scripts, id)) || undefined;
}

export type SeriesIds = {
  readonly "bible-id"?: ScriptId | null;
  readonly "schedule-script-id"?: ScriptId | null;
};

/** The script is its project's own season outline or schedule. A copy of one is a script like others. */
export const isOfProject = (project: SeriesIds | null | undefined, { id }: Script): boolean =>
  id !== undefined && (id === project?.["bible-id"] || id === project?.["schedule-script-id"]);
