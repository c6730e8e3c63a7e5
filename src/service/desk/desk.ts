import { type Dict, dict, type Path } from "@model/data";
import { featureWhitelist } from "@service/accounts/view";
import { inTurns } from "@service/in-turns";
import { journalEntry } from "@service/journal/journal";
import { serveQuery } from "@service/requests/registry";
import { reviewEntries, reviewsAskedOf } from "@service/reviews/views";
import type { Script } from "@service/scripts/records";
import { type Entry, type ScriptView, scriptEntries, scriptView } from "@service/scripts/views";
import { invitationsFor } from "@service/sharing/accepting";
import { scriptsOf } from "@service/sharing/access";
import { statusEntries } from "@service/statuses/stored-statuses";
import { templatesOf } from "@service/templates/lists";
import { projectEntries, projectsOf } from "./projects";

/** The newest scripts come whole, since their cards show more than a line of the list. */
const SCRIPTS_SENT_WHOLE = 30;

serveQuery(":desk", async (request) => {
  const { store, account } = request;
  const views: { readonly script: Script; readonly record: ScriptView["record"] }[] = [];
  for await (const script of inTurns(scriptsOf(store, account.id)))
    views.push({ script, record: scriptView(request, account.id, script).record });
  const editedAt = ({ record }: (typeof views)[number]): number =>
    (record["last-edited-at"] as Date).getTime();
  views.sort((a, b) => editedAt(b) - editedAt(a));
  const projects = projectsOf(request, account.id);
  const invitations = invitationsFor(store, account);
  const reviews = reviewsAskedOf(store, account.id);
  const whole: Entry[] = [];
  for await (const { script } of inTurns(views.slice(0, SCRIPTS_SENT_WHOLE)))
    whole.push(...scriptEntries(request, account.id, script));
  const stale: Dict<string, unknown> = dict(
    views.map(({ script, record }) => [script.id, { ...record, "scripts/stale?": true }] as const),
  );
  return dict<Path, unknown>([
    [
      [":desk"],
      {
        "script-ids": views.map(({ script }) => script.id),
        "project-ids": projects.map(({ id }) => id),
        "template-ids": templatesOf(request, account.id).map(({ id }) => id),
        "invitation-ids": invitations.map(({ id }) => id),
        "review-ids": reviews.map(({ id }) => id),
        "feature-whitelist": featureWhitelist(request.settings),
        banners: request.deployment.banners ?? null,
        "sidebar-cta": request.deployment.sidebarCard ?? null,
      },
    ],
    [[":scripts/stale"], stale],
    journalEntry(store, account.id),
    ...whole,
    ...projects.flatMap((project) => projectEntries(request, account.id, project)),
    ...[...new Set(views.map(({ script }) => script["project-id"]))].flatMap((id) =>
      statusEntries(store, id),
    ),
    ...reviews.flatMap((review) => reviewEntries(store, account.id, review)),
    ...invitations.map((invitation) => [[":invitations", invitation.id], invitation] as const),
  ]);
});
