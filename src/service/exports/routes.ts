import { revisionBase } from "@model/snapshots/snapshots";
import { writeAuditLog } from "@service/audit-log/write";
import type { Draft } from "@service/drafts/records";
import { hourlyLimit } from "@service/requests/limits";
import { type HttpRequest, serveRoute } from "@service/requests/registry";
import { type Fields, fieldsOf, refused, requiredId } from "@service/requests/request-checks";
import { draftFor } from "@service/sharing/access";
import { coloredSnapshots } from "@service/snapshots/index";
import { buildExport, buildSides, type SceneReference, type Version } from "./build-export";
import { checkedRequest } from "./checked-request";
import { keepExport } from "./kept-exports";

const MOST_SCENES = 500;

const mayExport = hourlyLimit(600);

export function sceneReferences({ scenes }: Fields): readonly SceneReference[] {
  if (!Array.isArray(scenes) || scenes.length > MOST_SCENES) throw refused("These scenes can't be exported.");
  return scenes.map(fieldsOf).map((scene) => ({
    "scene-id": requiredId(scene, "scene-id"),
    "snapshot-id": requiredId(scene, "snapshot-id"),
  }));
}

function serveExport(
  path: string,
  versionOf: (request: HttpRequest, draft: Draft) => Omit<Version, "draft-id">,
): void {
  serveRoute(
    `POST /drafts/:draft${path}/export`,
    async (request) => {
      const { account, store, named } = request;
      if (!account) throw refused("Please sign in.");
      const { draft } = draftFor(store, account.id, named["draft"] ?? "", "readonly");
      const fields = fieldsOf(request.params);
      const settings = checkedRequest(fields);
      if (!mayExport(account.id))
        throw refused("There have been many exports in the last hour. Please go on later.");
      const version = { ...versionOf(request, draft), "draft-id": draft.id };
      const file =
        settings["export-area"] === "schedule-scenes-sides" && fields["scenes"]
          ? await buildSides(request, account.id, sceneReferences(fields), settings)
          : await buildExport(request, account.id, version, settings);
      const { title, ext, missing } = file;
      writeAuditLog(request, {
        action: "export",
        "account-id": account.id,
        "draft-id": draft.id,
        description: `${title}.${ext}`,
      });
      return { body: { title, ext, url: await keepExport(request, account.id, file), missing } };
    },
    // A selection names each of its paragraphs.
    { "large-from": ":accounts" },
  );
}

serveExport("", () => ({}));

serveExport("/snapshots/:shown", ({ named }) => ({ "snapshot-id": named["shown"] }));

serveExport("/snapshots/:shown/compare/:base", ({ named }) => ({
  "snapshot-id": named["shown"],
  "base-id": named["base"],
}));

serveExport("/revisions/:shown", (request, draft) => {
  const { shown = "" } = request.named;
  return { "snapshot-id": shown, "base-id": revisionBase(coloredSnapshots(request, draft), shown)?.id };
});
