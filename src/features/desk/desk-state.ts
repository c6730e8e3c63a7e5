import { event } from "@client/core/loop/events";
import { topicProjectId } from "@client/core/records/desk-records";
import type { ProjectId, ScriptId } from "@client/core/records/script-records";
import type { Topic } from "@client/core/routes/topics";
import { uiSetting } from "@client/core/state/accessors";
import { setKeysAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { type Dict, type Keyword, lookup, type ValueSet } from "@model/data";
import type { Banners, SidebarCard } from "@model/desk/announcements";
import type { DraftId } from "@model/document/paragraph";
import { withPlainApostrophes } from "@model/document/text-patterns";
import type { PathOperation } from "@model/operations/types";
import { implies } from "@model/sharing/roles";
import type { Folders, Project } from "./projects/project-records";

/** What the service lists for an account. */
export type DeskData = {
  readonly "script-ids"?: readonly ScriptId[];
  /** Sent in place of `script-ids` when the client is to fetch the records itself. */
  readonly "all-script-ids"?: readonly ScriptId[];
  readonly "project-ids"?: readonly ProjectId[];
  readonly "template-ids"?: readonly string[];
  readonly "invitation-ids"?: readonly string[];
  readonly "review-ids"?: readonly string[];
  readonly banners?: Banners | null;
  readonly "sidebar-cta"?: SidebarCard | null;
  readonly "remote/fetched-at"?: number;
  readonly "remote/loading?"?: boolean;
  readonly "remote/error"?: boolean;
};

/** What this window knows of the desk by itself. Features add their keys. */
export interface DeskState {
  /** Null on the dashboard and away from the desk. */
  readonly tab?: Keyword | null;
  readonly "last-tab"?: Keyword | null;
  readonly "projects/last-viewed"?: ProjectId;
  /** A topic that was entered before its project or folder was there. */
  readonly "pending-topic"?: Topic | null;
  readonly dismissed?: ValueSet<string>;
  /** Where the click was that left for the present screen. */
  readonly "pointer-position"?: readonly [x: number, y: number];
}

declare module "@client/core/state/state" {
  interface State {
    readonly desk?: DeskData;
    readonly "desk/state"?: DeskState;
    readonly projects?: Dict<ProjectId, Project | null>;
    readonly folders?: NonNullable<Folders>;
  }
}

declare module "@client/core/state/account" {
  interface Account {
    /** The service has archived its scripts after a long absence. */
    readonly "archived?"?: boolean;
  }
  interface AccountSettings {
    readonly "pinned-script-ids"?: ValueSet<ScriptId>;
    /** The draft that was left last. */
    readonly "last-draft-id"?: DraftId;
    readonly "show-archive-info"?: boolean;
    readonly "desk-visits"?: number;
  }
}

export const currentProjectId = (state: State): ProjectId | undefined =>
  topicProjectId(state.topic) ?? undefined;

/** Where a new script goes: into the open project, or the given one, unless the account can only read that. */
export function projectForNewScripts(
  state: State,
  id: ProjectId | null | undefined = currentProjectId(state),
): ProjectId | null {
  const role = id && lookup(state.projects, id)?.role;
  return (!role || implies(role, "author") ? id : null) ?? null;
}

export const setDeskState = (changes: DeskState): readonly PathOperation[] =>
  setKeysAt([":desk/state"], changes);

export const warning = (message: string, milliseconds = 2000) =>
  event(":notifications/show", { kind: ":warn", message, "disappear-after": milliseconds });

/** What stands in a field of a prompt. */
export const typedText = (state: State, setting: Keyword): string => String(uiSetting(state, setting) ?? "");

/** As a plain keyboard writes it. */
const plain = (text: string): string =>
  withPlainApostrophes(text.normalize("NFKC"))
    .replace(/[“”„]/g, '"')
    .replace(/[–—]|--/g, "-");

/**
 * Whether somebody has typed the name of what they delete. Phones make other quotes, dashes and dots of what is typed,
 * names have them, too, and one from a Mac's file has its accents behind the letters.
 */
export const isConfirmedBy = (typed: string, phrase: string): boolean => plain(typed) === plain(phrase);
