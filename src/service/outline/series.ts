// A series is a project with a season outline. Its episodes are the scripts that have a number.

import { dict, dictById, entriesOf, equal, isMap, type Path, placeByPosition } from "@model/data";
import { orderWithChange } from "@model/diff/order-diff";
import { descendantParagraphIds } from "@model/document/containers";
import {
  type Document,
  type DraftId,
  orderIds,
  orderParagraphs,
  paragraphById,
} from "@model/document/paragraph";
import { type HoldsOutline, removeBeatsOps } from "@model/outline/beat-ops";
import { elementLists, listPath } from "@model/outline/cards";
import { actsOf, boardBeats, headingsWithin, sectionIds } from "@model/outline/outline";
import { actColumn, type BoardColumn, type Episode, firstNumber, seasonColumns } from "@model/outline/season";
import { allParagraphsOf, travellingBeats } from "@model/outline/travelling-beats";
import { withEpisodes, withSeasonCards } from "@model/outline/with-series";
import { implies, type Level, type Role } from "@model/sharing/roles";
import { projectEntries, projectFor } from "@service/desk/projects";
import { firstDocument } from "@service/drafts/first-document";
import type { Draft } from "@service/drafts/records";
import { takeSnapshot } from "@service/drafts/snapshots";
import { draftIdOf } from "@service/drafts/topic";
import { inTurns } from "@service/in-turns";
import { tellAbout } from "@service/requests/news";
import { type SignedIn, serveAction, serveQuery, serveSubject } from "@service/requests/registry";
import {
  type Fields,
  fieldsOf,
  isText,
  notFound,
  optionalId,
  refused,
} from "@service/requests/request-checks";
import { createScript } from "@service/scripts/new-script";
import type { Script } from "@service/scripts/records";
import { scriptEntries } from "@service/scripts/views";
import {
  addGrant,
  collaboratorsOf,
  draftFor,
  draftRole,
  scriptFor,
  scriptRole,
} from "@service/sharing/access";
import { changeAccess } from "@service/sharing/change-access";
import { isGuest } from "@service/sharing/records";
import type { Service } from "@service/start";
import { passUserSettings } from "@service/templates/script-from-template";
import { changeOutline, outlineOf } from "./drafts";
import { bibleFor, mayRead } from "./season-cards";

const MOST_EPISODES = 1000;
const HIGHEST_NUMBER = 99_999;

const elementsOf = (state: HoldsOutline) =>
  Object.values(elementLists).flatMap((list) => orderParagraphs(state, listPath(list)));

const numberOf = ({ info }: Script): number => Number(info["episode"]);

/** All that have a place in the season, also those that were archived or deleted. */
const numberedScripts = ({ store }: Service, bible: Script): readonly Script[] =>
  store
    .find(":scripts", "project-id", bible["project-id"])
    .filter((script) => numberOf(script) > 0 && !script.info["bible?"] && !script.info["schedule?"])
    .sort((a, b) => numberOf(a) - numberOf(b));

const withoutBeats = (script: Script): Episode => ({
  "script-id": script.id,
  // Safe: that is what a script's main draft goes by.
  "draft-id": script["master-id"] as DraftId,
  title: script.title,
  number: numberOf(script),
  beats: [],
  elements: [],
});

const hiddenEpisode = (script: Script): Episode => ({
  ...withoutBeats(script),
  title: "",
  hidden: script["deleted-at"] ? ":gone" : ":kept",
});

/** Those that have a column for the account, and those that only keep their places. */
async function episodesFor(service: Service, accountId: string, bible: Script) {
  const scripts = bible.info["bible?"] ? numberedScripts(service, bible) : [];
  const episodes: Episode[] = [];
  const hidden: Episode[] = [];
  for await (const script of inTurns(scripts)) {
    if (script["archived?"] || !mayRead(service, accountId, script)) {
      hidden.push(hiddenEpisode(script));
      continue;
    }
    await service.documents.load(script["master-id"], accountId);
    const state = outlineOf(service, script["master-id"]);
    const beats = boardBeats(state);
    episodes.push({
      ...withoutBeats(script),
      beats,
      elements: elementsOf(state),
      "headings-within": dict(beats.map(({ id }) => [id, headingsWithin(state, sectionIds(state, id))])),
    });
  }
  return { episodes, hidden };
}

serveQuery(":outline/episodes", async (request, id) => {
  const { draft, script } = draftFor(request.store, request.account.id, String(id), "readonly");
  const found = await episodesFor(request, request.account.id, script);
  return dict([[[":outline/episodes", draft.id] as Path, found]]);
});

/** The story elements and notes, which the episodes share. */
function sharedPartOf(state: HoldsOutline): Document {
  const notes = orderIds(state, [":document", ":notes"]);
  const noted = notes.flatMap((id) => [id, ...descendantParagraphIds(state, id)]);
  const { plots = [], characters = [], locations = [] } = state.document?.outline ?? {};
  return {
    paragraphs: dictById([...elementsOf(state), ...orderParagraphs(state, null, noted)]),
    "paragraph-order": [],
    notes,
    outline: { plots, characters, locations },
  };
}

// Whoever may read only this script gets nothing, and no error.
serveQuery(":outline/bible", (request, id) => {
  const { script } = scriptFor(request.store, request.account.id, String(id), "readonly");
  const found = bibleFor(request, request.account.id, script.id, script["project-id"]);
  const path: Path = [":outline/bible", script.id];
  if (!found) return dict([[path, {}]]);
  const bible = {
    id: found["master-id"],
    "script-id": found.id,
    document: sharedPartOf(outlineOf(request, found["master-id"])),
  };
  return dict([
    [path, { bible, script: { id: found.id, title: found.title, info: { notes: found.info["notes"] } } }],
  ]);
});

/** A script's outline with what its board shows of the series to the account. */
export async function outlineInSeries(
  service: Service,
  accountId: string,
  script: Script,
  document: Document,
): Promise<Document> {
  if (script.info["bible?"]) {
    const { episodes, hidden } = await episodesFor(service, accountId, script);
    return withEpisodes(document, [...episodes, ...hidden]);
  }
  const bible = bibleFor(service, accountId, script.id, script["project-id"]);
  const season = bible && outlineOf(service, bible["master-id"]).document;
  return season ? withSeasonCards(document, season) : document;
}

function createEpisode(
  request: SignedIn,
  bible: Script,
  state: HoldsOutline,
  column: BoardColumn,
  number: number,
): Script {
  const travelling = travellingBeats(state, column["beat-ids"]);
  const empty = firstDocument(request.settings.flavour);
  const { format = empty.format, "custom-elements": customElements } = state.document ?? {};
  const { page, "title-page": titlePage } = bible.info;
  return createScript(request, request.account.id, {
    document: {
      ...empty,
      paragraphs: dictById(allParagraphsOf(travelling)),
      "paragraph-order": travelling.text.map(({ id }) => id),
      footnotes: travelling.footnotes.map(({ id }) => id),
      outline: { ...empty.outline, beats: travelling.beats.map(({ id }) => id) },
      format,
      "custom-elements": customElements ?? dict(),
    },
    fields: {
      title: paragraphById(state, column.id)?.["act-name"]?.trim().slice(0, 2000) || `Episode ${number}`,
      "project-id": bible["project-id"],
      info: {
        episode: number,
        ...(isMap(page) && { page }),
        ...(isMap(titlePage) && { "title-page": titlePage }),
      },
    },
  });
}

/** Whoever can do more in the season outline than in its project keeps that in what is made of its columns. */
function shareAsOutline({ store }: Service, script: Script, draft: Draft, bible: Script): void {
  const held = collaboratorsOf(store, bible, [draft]);
  const main = store.get(":drafts", script["master-id"]);
  for (const id of new Set(held.map((grant) => grant["account-id"]))) {
    const account = store.get(":accounts", id);
    const inDraft = draftRole(store, id, draft, bible);
    if (!main || !account || isGuest(account) || !inDraft) continue;
    const around = scriptRole(store, id, bible);
    const info = held.find((grant) => grant["account-id"] === id)?.info;
    const keep = (level: Level, known: Role | undefined, present: Role | undefined) => {
      // The new script has an owner already.
      const role = known === "owner" ? "admin" : known;
      if (role && !implies(present, role)) addGrant(store, level, id, role, info);
    };
    // Who has the main draft alone gets nothing around it.
    const inScript = implies(around, inDraft) ? inDraft : around;
    keep({ "script-id": script.id }, inScript, scriptRole(store, id, script));
    keep({ "draft-id": main.id }, inDraft, draftRole(store, id, main, script));
  }
}

// A column leaves the season outline as it becomes a script, so a repeat finds nothing to do.
serveAction(":scripts.new/create-episodes", (request, params, { draft, script: bible }) => {
  const { account } = request;
  const fields = fieldsOf(params);
  if (!bible.info["bible?"] || !bible["project-id"]) throw notFound();
  if (!draft.master) throw refused("Episode scripts are made from the main draft of the season outline.");
  const project = projectFor(request, account.id, bible["project-id"], "author");
  const onlyId = optionalId(fields, "episode-id");
  const state = outlineOf(request, draft.id);
  const numbered = numberedScripts(request, bible);
  const columns = seasonColumns(actsOf(state), numbered.map(withoutBeats));
  const first = firstNumber(numbered.map(numberOf));
  const wanted = columns.filter(({ id, episode }) => !episode && (!onlyId || id === onlyId));
  if (wanted.length > 0 && columns.length > MOST_EPISODES)
    throw refused("This season has too many episodes.");
  const scripts = changeAccess(request, account.id, () => {
    const made = wanted.map((column) =>
      createEpisode(request, bible, state, column, first + columns.indexOf(column)),
    );
    passUserSettings(
      request,
      account.id,
      made.map((script) => [bible, script]),
    );
    for (const script of made) shareAsOutline(request, script, draft, bible);
    if (made.length > 0) takeSnapshot(request, draft, { accountId: account.id });
    changeOutline(
      request,
      account.id,
      draft.id,
      removeBeatsOps(
        state,
        wanted.flatMap((column) => column["beat-ids"]),
      ),
    );
    return made;
  });
  const entries = scripts.flatMap((script) => scriptEntries(request, account.id, script));
  return { updates: dict([...projectEntries(request, account.id, project), ...entries]) };
});

/** Whoever has the season outline open fetches its episodes again, each by their own rights. */
export function tellSeasonChanged({ presence }: Service, bibleDraftId: string): void {
  for (const watcher of presence.watchers(bibleDraftId)) watcher.send(":outline/refresh-bible", null);
}

/** What its column tells. */
const placeOf = (script: Script | undefined) =>
  script && [
    script.title,
    script["project-id"],
    script.info["episode"],
    script["archived?"],
    script["deleted-at"],
  ];

tellAbout(":scripts", ({ store, presence }, { before, now }) => {
  if (equal(placeOf(before), placeOf(now))) return [];
  const seasons = new Set([before?.["project-id"], now?.["project-id"]]);
  const bibles = [...seasons].map((id) => store.get(":scripts", store.get(":projects", id)?.["bible-id"]));
  return bibles.flatMap((bible) =>
    bible ? [{ windows: presence.watchers(bible["master-id"]), id: ":outline/refresh-bible" }] : [],
  );
});

declare module "@service/requests/registry" {
  interface Subjects {
    ":episodes": { readonly episodes: readonly (readonly [Script, index: unknown])[] };
  }
}

const idsIn = (given: unknown): readonly string[] => [
  ...new Set(Array.isArray(given) ? given.filter(isText) : []),
];

/** A window names the columns as it knew them, and as it wants them. What others have moved since stays there. */
function orderedEpisodes(request: SignedIn, fields: Fields) {
  const { store, account } = request;
  const { draft, script } = draftFor(store, account.id, draftIdOf(fields["topic"]), "readonly");
  const bible = bibleFor(request, account.id, undefined, script["project-id"]);
  if (!bible) throw notFound();
  const { role } = draftFor(store, account.id, bible["master-id"], "author");
  const all = numberedScripts(request, bible);
  const scripts = new Map(all.map((script) => [script.id, script]));
  // What is only planned in a copy of the outline has no place in the season.
  const columnsIn = (given: unknown) =>
    idsIn(given).filter((id) => draft.id === bible["master-id"] || scripts.has(id));
  const [known, wanted] = [columnsIn(fields["known"]), columnsIn(fields["order"])];
  if (Math.max(known.length, wanted.length) > 2 * MOST_EPISODES)
    throw refused("This season has too many episodes.");
  const planned = (ids: readonly string[]) => ids.filter((id) => !scripts.has(id));
  const acts = actsOf(outlineOf(request, bible["master-id"])).map(actColumn);
  const first = firstNumber(all.map(numberOf));
  const now = placeByPosition(
    (id) => numberOf(scripts.get(id)!) - first + 1,
    [...scripts.keys()],
    // As before the same change of the outline, which may have come already.
    orderWithChange(
      acts.map(({ id }) => id),
      planned(wanted),
      planned(known),
    ),
  );
  const order = orderWithChange(now, known, wanted).filter((id) => !scripts.get(id)?.["deleted-at"]);
  return {
    episodes: all.map(
      (script) => [script, script["deleted-at"] ? null : first + order.indexOf(script.id)] as const,
    ),
    role,
  };
}

serveSubject(":episodes", (request, fields) => {
  if (fields["order"]) return orderedEpisodes(request, fields);
  const { store, account } = request;
  return {
    episodes: Array.from(
      entriesOf(fields["episode-indexes"]),
      ([id, index]) => [scriptFor(store, account.id, String(id), "author").script, index] as const,
    ),
    role: "author",
  };
});

serveAction(":scripts/set-episode-order", (request, _, { episodes }) => {
  const { store, account } = request;
  const changed = episodes.map(([script, episode]) => {
    if (script["deleted-at"]) {
      const { episode: _, ...info } = script.info;
      return { ...script, info };
    }
    if (typeof episode !== "number" || !Number.isInteger(episode) || episode < 1 || episode > HIGHEST_NUMBER)
      throw refused("This is no number of an episode.");
    return { ...script, info: { ...script.info, episode } };
  });
  const projectId = changed[0]?.["project-id"];
  if (!projectId || changed.some((script) => script["project-id"] !== projectId)) throw notFound();
  store.transaction(() => {
    // Everybody who has a script hears of it.
    for (const script of changed)
      if (!equal(script, store.get(":scripts", script.id))) store.put(":scripts", script.id, script);
  });
  const shown = changed.filter((script) => mayRead(request, account.id, script));
  return { updates: dict(shown.flatMap((script) => scriptEntries(request, account.id, script))) };
});
