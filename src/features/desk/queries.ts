import type { CustomTag, Script, ScriptId, ScriptInfo } from "@client/core/records/script-records";
import { isStandInScript } from "@client/core/records/script-records";
import type { Topic } from "@client/core/routes/topics";
import type { Account } from "@client/core/state/account";
import { deviceSettingPath } from "@client/core/state/account-settings";
import type { State } from "@client/core/state/state";
import { minutes } from "@client/core/views/numbers";
import { query, question } from "@client/core/views/queries";
import { pathQueries } from "@client/core/views/query-table/path-queries";
import type { DraftInfo } from "@client/shell/frame-queries";
import { type Dict, lookup } from "@model/data";
import type { DraftId } from "@model/document/paragraph";
import type { DeskData } from "./desk-state";
import {
  type FilteredScripts,
  filteredScripts,
  type ScriptsView,
  type ScriptsViewKind,
} from "./lists/filtered-scripts";

declare module "@client/core/views/queries" {
  interface Queries {
    ":desk": () => DeskData | undefined;
    ":scripts": (id: ScriptId) => Script | null | undefined;
    ":draft-infos": (id: DraftId) => DraftInfo | null | undefined;
    ":scripts/titles": (ids: readonly ScriptId[]) => Dict<ScriptId, string> | undefined;
    /** Who keeps the script when this account deletes it. */
    ":scripts/keepers": (
      id: ScriptId,
    ) => { readonly names?: readonly string[]; readonly "in-project?"?: boolean } | undefined;
    ":scripts/all": () => State["scripts"];
    ":scripts/info": (id: ScriptId) => ScriptInfo | undefined;
    ":scripts/stale": (id: ScriptId) => Script | undefined;
    ":scripts/stale-all": () => State["scripts/stale"];
    ":scripts/archived-drafts": (id: ScriptId) => unknown;
    ":scripts/custom-tags*": () => Dict<string, CustomTag> | undefined;
    ":scripts/custom-tags": (id: ScriptId) => readonly CustomTag[];
    ":scripts.notes/categories": () => Dict<string, unknown> | undefined;
    ":scripts.notes/category": (key: string) => unknown;
    ":scripts.current/revisions": () => Dict<string, unknown> | undefined;
    ":scripts.current/revision": (id: string) => unknown;
    ":edited-script-id": () => ScriptId | undefined;
    ":target/selected?": () => boolean | undefined;
    ":target/script-id": () => ScriptId | undefined;
    ":current-script-id": () => ScriptId | undefined;
    /** What is searched and filtered, until the window closes. */
    ":desk/passing-view": (kind: ScriptsViewKind) => ScriptsView | undefined;
    /** The order and the look. */
    ":desk/kept-view": (kind: ScriptsViewKind) => ScriptsView | undefined;
    ":desk/scripts-view": (kind?: ScriptsViewKind) => ScriptsView;
    ":desk/filtered-scripts": (kind?: ScriptsViewKind | null, all?: boolean) => FilteredScripts;
  }
}

pathQueries({
  ":scripts/all": [":scripts"],
  ":scripts/info": (id) => [":scripts", id, ":info"],
  ":scripts/stale": (id) => [":scripts/stale", id],
  ":scripts/stale-all": [":scripts/stale"],
  ":scripts/archived-drafts": (id) => [":scripts/archived-drafts", id],
  ":scripts/custom-tags*": [":scripts/custom-tags*"],
  ":edited-script-id": [":edit", ":draft", ":script-id"],
  ":target/selected?": [":edit", ":target", ":selected?"],
  ":target/script-id": [":edit", ":target", ":script-id"],
  ":desk/passing-view": (kind) => [":desk/state", ":scripts-view", kind],
  ":desk/kept-view": (kind) => deviceSettingPath([":desk-lists", kind]),
});

query(":desk", () => ({ remote: question(":desk"), path: [":desk"], "max-age": minutes(1) }));
query(":scripts", (id) =>
  isStandInScript(id)
    ? [":scripts", id]
    : {
        remote: question(":scripts", id),
        path: [":scripts", id],
        "max-age": minutes(6),
      },
);
query(":draft-infos", (id) => ({
  remote: question(":draft-infos", id),
  path: [":draft-infos", id],
  "max-age": minutes(6),
}));
// One place whatever is asked for, so every asking fetches.
query(":scripts/titles", (ids) => ({
  remote: question(":scripts/titles", ids),
  path: [":desk/state", ":scripts/titles"],
  "max-age": 0,
}));
query(":scripts/keepers", (id) => ({
  remote: question(":scripts/keepers", id),
  path: [":scripts/keepers", id],
  "max-age": 0,
}));

query(":scripts/custom-tags", (id) => ({
  inputs: [question(":scripts", id), question(":scripts/custom-tags*")],
  derive: (script: Script | null | undefined, tags: Dict<string, CustomTag> | undefined) =>
    (script?.["tag-ids"] ?? [])
      .map((tagId) => lookup(tags, tagId))
      .filter((tag) => tag !== undefined && !tag["deleted-at"]) as readonly CustomTag[],
}));

/** Reads the information of the script that is edited. */
const ofEditedScript =
  <T>(read: (info: ScriptInfo | undefined) => T) =>
  () => ({
    inputs: [question(":scripts/all"), question(":edited-script-id")] as const,
    derive: (scripts: State["scripts"], id: ScriptId | undefined) => read(lookup(scripts, id ?? "")?.info),
  });

query(
  ":scripts.notes/categories",
  ofEditedScript((info) => info?.notes?.categories),
);
query(":scripts.notes/category", (key) => ({
  inputs: [question(":scripts.notes/categories")],
  derive: (categories: Dict<string, unknown> | undefined) => lookup(categories, key),
}));
query(
  ":scripts.current/revisions",
  ofEditedScript((info) => info?.production?.revisions),
);
query(":scripts.current/revision", (id) => ({
  inputs: [question(":scripts.current/revisions")],
  derive: (revisions: Dict<string, unknown> | undefined) => lookup(revisions, id),
}));

query(":current-script-id", () => ({
  inputs: [question(":edited-script-id"), question(":target/selected?"), question(":target/script-id")],
  derive: (edited: ScriptId | undefined, isSelected: boolean | undefined, target: ScriptId | undefined) =>
    isSelected ? target : edited,
}));

query(":desk/scripts-view", (kind = ":all") => ({
  inputs: [question(":desk/passing-view", kind), question(":desk/kept-view", kind)],
  derive: (passing: ScriptsView | undefined, kept: ScriptsView | undefined) => ({ ...passing, ...kept }),
}));

query(":desk/filtered-scripts", (kind, all = false) => ({
  inputs: [
    question(":plumetta?"),
    question(":desk/topic"),
    question(":current-account"),
    question(":desk/scripts-view", kind ?? ":all"),
    question(":scripts/all"),
    question(":scripts/stale-all"),
  ],
  derive: (
    isPlumetta: boolean,
    topic: Topic | undefined,
    account: Account | null | undefined,
    view: ScriptsView | undefined,
    records: State["scripts"],
    stubs: State["scripts/stale"],
  ) =>
    filteredScripts({ kind: kind ?? ":all", "all?": all, isPlumetta, topic, account, view, records, stubs }),
}));
