/*
 * Loads the desk and keeps its scripts and projects current in the state. A fetch ends in
 * `:desk/loaded`, which copies the list of ids, refreshes held records and asks for missing
 * scripts, or in `:desk/fetch-failed`, which reads the offline cache and hands the answers to
 * `:desk/restore`. The handlers share `state.scripts` for records and `scripts/stale` for the
 * entries of the lists. They change nothing themselves but return operations and events for the
 * loop to carry out.
 */
import { eventList } from "@client/core/loop/event-list";
import { type AppEvent, event, type HandlerContext, handle } from "@client/core/loop/events";
import { isDeskTopic, refetchDesk } from "@client/core/records/desk-records";
import type { PathValues } from "@client/core/records/remote-data";
import type { ProjectId, ScriptId } from "@client/core/records/script-records";
import { signedInAccount } from "@client/core/state/account";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { question } from "@client/core/views/queries";
import { isSeen } from "@client/ui/seen";
import { getIn, has, isMap, keys, lookup, type Path } from "@model/data";
import type { PathOperation } from "@model/operations/types";
import { currentProjectId } from "./desk-state";

declare module "@client/core/loop/events" {
  interface Events {
    /** Without `subscription/data` what was there already was fresh enough. */
    ":desk/loaded": { readonly "subscription/data"?: PathValues };
    ":desk/fetch-failed": null;
    /** What the offline cache holds for a path. */
    ":desk/restore": { readonly path: Path; readonly data?: unknown };
    ":desk/?fetch-scripts": null;
    /** A script that has come alone joins the lists if it is new there. */
    ":desk/list-script": { readonly "script-id": ScriptId };
    /** Somebody else has changed the project, its folders or its settings. */
    ":backend/project-updated": { readonly "project-id": ProjectId };
    ":projects/fetch-scripts": { readonly "project-id": ProjectId };
  }
}

const MOST_PER_REQUEST = 1000;

handle(":desk/fetch", ({ state }, request) => {
  if (!state["current-account"]?.id) return;
  const fetch = event(":remote/fetch", {
    ...request,
    path: [":desk"],
    remote: question(":desk"),
    then: event(":desk/loaded"),
    "on-error": event(":desk/fetch-failed"),
    refetch: refetchDesk,
  });
  return { dispatch: [fetch] };
});

/** Only some scripts come whole; the records of the others would hide what their entries now say. */
function catchUpOps(state: State, received: PathValues): readonly PathOperation[] {
  const records = state.scripts;
  return [...keys(state["scripts/stale"])].flatMap((id) => {
    const record = lookup(records, id);
    // Entries without a held record are skipped, since there is nothing to refresh, and so are
    // scripts in the answer itself, whose records have just come.
    if (!record?.id || has(received, [":scripts", id])) return [];
    // Later spreads win: a record titled "A" whose entry says "B" becomes "B" and keeps the fields
    // that the entry lacks. The flag comes last because entries may carry it as true.
    const set = { ...record, ...lookup(state["scripts/stale"], id), "scripts/stale?": false };
    return [setAt([":scripts", id], set)];
  });
}

const ARCHIVE_PROMPT = "archived-for-inactivity";

function archivePrompt({ state, text }: HandlerContext): AppEvent | undefined {
  // Undefined stands for no prompt. Confirming the prompt marks the item as seen, which is what
  // this check looks for the next time.
  if (!state["current-account"]?.["archived?"] || isSeen(state, ARCHIVE_PROMPT)) return undefined;
  return event(":ui.prompt/open", {
    message: text("desk/archived-title", "Your scripts were archived due to inactivity"),
    info: text(
      "desk/archived-info",
      "To access them, please find them in the Archive tab and unarchive them. This might take a few minutes per script.",
    ),
    "ok-label": text("continue", "Continue"),
    "no-cancel?": true,
    then: event(":ui/mark-seen", { item: ARCHIVE_PROMPT }),
  });
}

handle(":desk/loaded", (context, payload) => {
  const { state } = context;
  const received = payload?.["subscription/data"];
  const allIds = state.desk?.["all-script-ids"];
  const projectId = currentProjectId(state);
  // `:desk/?fetch-scripts` reads `script-ids`, so the ids are written in the same result that
  // dispatches it. Without received data, templates and the topic are left alone.
  return {
    "apply-ops": [
      ...(allIds ? [setAt([":desk", ":script-ids"], allIds)] : []),
      ...(received ? catchUpOps(state, received) : []),
    ],
    dispatch: eventList(
      received && event(":templates/fetch", { "if-old?": true }),
      received && projectId && event(":desk/resolve-topic"),
      projectId && event(":projects/fetch-scripts", { "project-id": projectId }),
      allIds && event(":desk/?fetch-scripts"),
      isDeskTopic(state.topic) && event(":desk/index-database"),
      isDeskTopic(state.topic) && archivePrompt(context),
    ),
  };
});

/**
 * Held means having an id, so a record without one is asked for again. Order is kept, and of 2,500
 * missing scripts one call requests the first 1,000; with none missing no event goes out.
 */
function fetchMissing(state: State, ids: readonly ScriptId[] = []): readonly AppEvent[] {
  const missing = ids.filter((id) => !lookup(state.scripts, id)?.id).slice(0, MOST_PER_REQUEST);
  if (missing.length === 0) return [];
  const remote = [":scripts", { ids: missing }] as const;
  return [event(":remote/fetch", { path: [":desk/state", ":scripts-fetch"], remote, "force?": true })];
}

handle(":desk/?fetch-scripts", ({ state }) => ({
  dispatch: fetchMissing(state, state.desk?.["script-ids"]),
}));
handle(":projects/fetch-scripts", ({ state }, { "project-id": id }) => ({
  dispatch: fetchMissing(state, lookup(state.projects, id)?.scripts),
}));

handle(":desk/list-script", ({ state }, { "script-id": id }) => {
  const script = lookup(state.scripts, id);
  const listed = state["scripts/stale"];
  // Needs the script's record and lists that are already there. An id that is already listed stops
  // here, so that it is not appended twice.
  if (!script?.id || !listed || has(listed, id)) return;
  return {
    "apply-ops": [
      setAt([":scripts/stale", id], { ...script, "scripts/stale?": true }),
      setAt([":desk", ":script-ids"], [...(state.desk?.["script-ids"] ?? []), id]),
    ],
  };
});

handle(":backend/project-updated", (_, { "project-id": id }) => ({
  dispatch: [
    event(":remote/fetch", {
      path: [":projects", id],
      remote: question(":projects", id),
      "force?": true,
      then: event(":desk/resolve-topic"),
    }),
    event(":share-modal/refresh", { "project-id": id }),
  ],
}));

// Without the service the desk is put together from the offline cache, so that cached drafts can be reached.
const readCached = (state: State, paths: readonly Path[]) =>
  paths
    .filter((path) => !getIn(state, path.length === 2 ? [...path, ":id"] : path))
    .map((path) => ({
      event: [":db/read-cache", { path }] as const,
      then: event(":desk/restore", { path }),
    }));

// A path of two keys names a record and counts as filled once that has an id; other paths count as
// filled by any truthy value. Only unfilled paths are read, so what the state holds stays.
handle(":desk/fetch-failed", ({ state }) => ({
  db: readCached(state, [
    [":scripts/stale"],
    ...(state.desk?.["script-ids"] ?? []).map((id): Path => [":scripts", id]),
    ...(state.desk?.["project-ids"] ?? []).flatMap((id): Path[] => [
      [":projects", id],
      [":desk/state", ":statuses", ":projects", id],
    ]),
  ]),
  dispatch: [event(":desk/index-database")],
}));

handle(":desk/restore", ({ state }, { path, data }) => {
  // The cache answers later, so the path is checked again: data that arrived in between must not
  // be overwritten, nor anything restored after signing out.
  if (!isMap(data) || !signedInAccount(state) || readCached(state, [path]).length === 0) return;
  // A restored project leads on to its folders, which come back through this same handler; data
  // without a list of folder ids ends the chain.
  const folderIds = getIn(data, [":folder-ids"]);
  return {
    "apply-ops": [{ p: path, set: data }],
    db:
      Array.isArray(folderIds) &&
      readCached(
        state,
        folderIds.map((id): Path => [":folders", id]),
      ),
  };
});
