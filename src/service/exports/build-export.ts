import { fairTurns } from "@engines/jobs/fair-turns";
import { heavyJob, JobLimitError } from "@engines/jobs/heavy-job";
import type { PdfSource } from "@engines/pdf/script-pdf";
import { getIn } from "@model/data";
import { namesPageRevision } from "@model/document/lines/headers-footers";
import type { Document } from "@model/document/paragraph";
import { fileTitle } from "@model/files/export-form";
import { wholeOutline } from "@model/files/outline-data";
import { hidesOutline, shownOutlineForm, shownPart } from "@model/merge/shown-part";
import { revisionBase, revisionOf } from "@model/snapshots/snapshots";
import { dictionaryFor, languageTag } from "@model/spelling/dictionaries";
import type { Snapshot } from "@service/drafts/records";
import { encodeInTurns } from "@service/in-turns";
import { outlineInSeries } from "@service/outline/series";
import { notFound, Refusal, refused } from "@service/requests/request-checks";
import { pageSettingsOf } from "@service/scripts/records";
import { lastEditedAt } from "@service/scripts/views";
import { draftFor } from "@service/sharing/access";
import { diffInfoOfRange } from "@service/snapshots/diff-info";
import { coloredSnapshots, productionOf, snapshotIn } from "@service/snapshots/index";
import type { Service } from "@service/start";
import type buildJob from "./build.job";
import type { BuildOrder } from "./build.job";
import { extensions, type ServiceRequest } from "./checked-request";
import { printedThreads } from "./threads";

export type BuiltFile = {
  /** Without the extension. */
  readonly title: string;
  readonly ext: string;
  readonly bytes: Uint8Array;
  /** Characters that no font has. */
  readonly missing?: readonly string[];
};

/** The draft as it is now, or one of its snapshots. */
export type Version = {
  readonly "draft-id": string;
  readonly "snapshot-id"?: string | undefined;
  /** The snapshot against which changes are marked. Without it the present draft has its tracking base. */
  readonly "base-id"?: string | undefined;
};

export type SceneReference = { readonly "scene-id": string; readonly "snapshot-id": string };

const runBuild = heavyJob<typeof buildJob>("service/exports/build", { seconds: 120, megabytes: 1536 });

async function documentAt({ documents }: Service, accountId: string, snapshot: Snapshot) {
  const document = await documents.atInTurns(snapshot["draft-id"], snapshot["change-id"], accountId);
  if (!document) throw notFound();
  return document;
}

async function sourceOf(
  service: Service,
  accountId: string,
  version: Version,
  settings: ServiceRequest,
): Promise<PdfSource> {
  const { draft, script } = draftFor(service.store, accountId, version["draft-id"], "readonly");
  const asked = version["snapshot-id"] ? snapshotIn(service, draft, version["snapshot-id"]) : undefined;
  const baseId =
    version["base-id"] ?? settings["tracking-base-id"] ?? (asked ? undefined : draft["tracking-base-id"]);
  const since = baseId ? snapshotIn(service, draft, baseId) : undefined;
  const snapshots = coloredSnapshots(service, draft);
  // Changes count from a revision on as soon as it is filed. Until there are any, its own pages are the revised ones.
  const changeId = asked?.["change-id"] ?? service.documents.head(draft.id)["change-id"];
  const filed =
    settings["export-area"] === "revisions" && since?.["revision-color"] && since["change-id"] === changeId
      ? since
      : undefined;
  const shown = filed ?? asked;
  const filedBaseId = filed && revisionBase(snapshots, filed.id)?.id;
  const base = filedBaseId ? snapshotIn(service, draft, filedBaseId) : since;
  const isScript = settings.format === ":pdf" && !settings["outline?"];
  const isComments = settings["export-area"] === "comments";
  const parts = draft.info["excerpt-config"];
  const shownIn = (document: Document) => shownPart(document, parts, settings["outline?"] || isComments);
  const outlineForm = shownOutlineForm(settings["export-settings"] ?? wholeOutline, parts);
  const hasThreads = isScript && (isComments || settings["comments?"]);
  const beforeChanges = async (since: Snapshot) => ({
    base: shownIn(await documentAt(service, accountId, since)),
    "diff-info": await diffInfoOfRange(service, draft, since.id, shown?.id),
  });
  // Also pages without marks, or with those since another version, name the revision that they have on the screen.
  const revisedSinceId = (shown && settings["tracking-base-id"]) ?? draft["tracking-base-id"];
  const revisedSince = snapshots.find(({ id }) => id === revisedSinceId);
  const isRevised =
    revisedSince &&
    revisedSince.id !== base?.id &&
    !(shown && shown["change-id"] <= revisedSince["change-id"]) &&
    namesPageRevision(pageSettingsOf(script));
  const document = shownIn(
    shown ? await documentAt(service, accountId, shown) : service.documents.head(draft.id).document,
  );
  // An earlier season outline still holds what has become episodes since.
  const isInSeries = settings["outline?"] && !hidesOutline(parts) && !(shown && script.info["bible?"]);
  return {
    app: service.settings.flavour,
    now: new Date(),
    script,
    settings: { ...settings, "export-settings": outlineForm, ...(!asked && { "hide-del?": true }) },
    draft: {
      description: draft.description,
      "last-edited-at": lastEditedAt(service, draft),
    },
    revision: shown && { description: shown.description, date: shown["taken-at"] },
    "revision-name": revisionOf(productionOf(script), snapshots, shown),
    document: isInSeries ? await outlineInSeries(service, accountId, script, document) : document,
    threads: hasThreads
      ? printedThreads(service, accountId, draft, isComments ? settings["tag-filter"] : null)
      : [],
    ...(base && isScript && (await beforeChanges(base))),
    ...(isRevised && isScript && { "revised-since": await beforeChanges(revisedSince) }),
  };
}

/** The writer's spelling is checked in it, unless that has turned out wrong. Whoever has chosen none may write in any. */
function languageOf({ store }: Service, accountId: string): string {
  const settings = store.get(":accounts", accountId)?.settings;
  const chosen = [getIn(settings?.["spelling"], [":dict"]), settings?.["locale"]] as const;
  const isUnknown = getIn(settings?.["spelling"], [":wrong-language?"]) || !chosen.some(Boolean);
  return isUnknown ? "und" : languageTag(dictionaryFor(...chosen));
}

async function built(
  service: Service,
  accountId: string,
  sources: readonly PdfSource[],
  settings: ServiceRequest,
  scenes?: BuildOrder["scenes"],
): Promise<BuiltFile> {
  const order = {
    dataDir: service.settings.dataDir,
    sources: await Promise.all(sources.map(encodeInTurns)),
    scenes,
    language: languageOf(service, accountId),
  };
  const result = await runBuild(order, accountId).catch((error: unknown) => {
    if (!(error instanceof JobLimitError)) throw error;
    throw refused(
      error.limit === "queue" ? "The service is busy. Please try again." : "This is too large to export.",
    );
  });
  if ("refusal" in result) throw refused(result.refusal);
  const title = settings.title ?? fileTitle(sources[0]?.script.title || "untitled");
  return { ...result, title, ext: extensions[settings.format] };
}

/** What goes into a file is written down before its thread is free, and may be long: few of an account wait with it. */
const turns = fairTurns(Number.POSITIVE_INFINITY, 2);

/** Builds from the service's own copy, if the account may read it. `checkedRequest` makes the settings. */
export const buildExport = (
  service: Service,
  accountId: string,
  version: Version,
  settings: ServiceRequest,
) =>
  turns.run(accountId, async () =>
    built(service, accountId, [await sourceOf(service, accountId, version, settings)], settings),
  );

/** The sides of scenes from their snapshots, in the order given and each once. The account must read them all. */
export async function buildSides(
  service: Service,
  accountId: string,
  scenes: readonly SceneReference[],
  given: ServiceRequest,
) {
  if (scenes.length === 0) throw refused("There are no pages to export: no scene was named.");
  const settings: ServiceRequest = {
    ...given,
    format: ":pdf",
    "export-area": "schedule-scenes-sides",
    "tracking-base-id": null,
  };
  const draftIdOf = (snapshotId: string) => service.store.get(":snapshots", snapshotId)?.["draft-id"] ?? "";
  // An episode that began as a copy of another has the same ids for its scenes.
  const keys = scenes.map((scene) => `${draftIdOf(scene["snapshot-id"])} ${scene["scene-id"]}`);
  const distinct = scenes.filter((_, k) => keys.indexOf(keys[k]!) === k);
  const snapshotIds = [...new Set(distinct.map((scene) => scene["snapshot-id"]))];
  const sources: PdfSource[] = [];
  for (const id of snapshotIds) {
    const version = { "draft-id": draftIdOf(id), "snapshot-id": id };
    sources.push(
      await sourceOf(service, accountId, version, settings).catch((error: unknown) => {
        if (!(error instanceof Refusal && error.status === 404)) throw error;
        // A day's pages never come without some of its scenes.
        throw refused(
          "Some of these scenes are from a script that was deleted, or that you can't read any more. Please take them off the day.",
        );
      }),
    );
  }
  const order = distinct.map(
    (scene) => [snapshotIds.indexOf(scene["snapshot-id"]), scene["scene-id"]] as const,
  );
  return built(service, accountId, sources, settings, order);
}
