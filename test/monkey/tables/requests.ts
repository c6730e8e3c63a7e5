// What an account can have, and for each action and message a payload that the service takes.
import { randomUUID } from "node:crypto";
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { quickEmojis } from "@model/comments/records";
import type { Keyword } from "@model/data";
import type { ProductionTag } from "@model/production/types";
import { belongings, furtherBelongings } from "@service/test-belongings";
import { newScript, share, signedUp, type TestClient, thenOf } from "@service/test-client";
import type { Product } from "../../product";

export type Payload = Readonly<Record<string, unknown>>;
export type World = {
  readonly ids: Payload;
  /** Types a word. */
  readonly opss: readonly unknown[];
  /** What single ones take beside or in place of what all others do. */
  readonly own: () => Readonly<Record<Keyword, Payload>>;
};

const IN_CLASS = { "team-id": "class", email: "ada@example.com" };

/** Two writers who work together; the second one leads a class. */
export async function twoWriters(product: Product): Promise<readonly [ada: TestClient, eve: TestClient]> {
  const admins = ["eve@example.com"];
  const deployment = {
    organizations: [{ id: "school", name: "School", school: true, admins }],
    teams: [{ id: "class", name: "Class", classroom: true, capacity: 30, admins }],
  };
  writeFileSync(join(product.dataDir, "deployment.json"), JSON.stringify(deployment));
  await product.restart();
  const [ada, eve] = [await signedUp(product, "Ada"), await signedUp(product, "Eve")];
  await eve.connected();
  await eve.mutate(":team/add-member", { ...IN_CLASS, emails: [IN_CLASS.email] });
  return [ada, eve];
}

/** One record of every kind for Eve, and some that Ada shares with her. */
export async function worldOf(ada: TestClient, eve: TestClient): Promise<World> {
  const { ids: usual, opss } = await belongings(eve, "word");
  const ids = { ...usual, ...(await furtherBelongings(eve, usual, "word")) };

  const { draft } = await newScript(ada);
  const tokenOfReview = async () => {
    const asked = await ada.mutate(":reviews/create", { "draft-id": draft, "full?": true });
    return (await ada.ask([":review-info", thenOf(asked)["review-id"]]))["token"];
  };
  const started = await eve.mutate(":reviews/start", { token: await tokenOfReview() });
  const review = { "review-id": thenOf(started)["review-id"] };

  await share(eve, ada, { "script-id": ids["script-id"] });
  const grants = (await eve.ask([":scripts", ids["script-id"]]))["collab-ids"] as readonly string[];
  const grant = { "collaborator-id": grants.find((id) => id !== ids["collaborator-id"]) };

  const schedule = thenOf(await eve.mutate(":projects/create-schedule", { "project-id": ids["project-id"] }));
  const [first, second] = (schedule["tags"] as readonly ProductionTag[]).map(({ id }) => id);
  const ofSchedule = { topic: [":drafts", schedule["schedule-master-id"]], "request-id": randomUUID() };
  eve.send(":schedule.call-sheet/create-template", { ...ofSchedule, title: "x", "from-default?": true });
  const made = await eve.next(":schedule.call-sheet/template-created");
  const sheet = { ...ofSchedule, "template-id": (made["info"] as Payload)["id"] };

  const series = thenOf(await eve.mutate(":projects/create", { name: "Season", kind: ":bible" }));
  const season = await eve.ask([":projects", series["project-id"]]);
  const outline = (await eve.ask([":scripts", season["bible-id"]]))["master-id"];
  const { script: episode } = await newScript(eve, series);
  await eve.mutate(":scripts/update", { "script-id": episode, "info-changes": { episode: 1 } });

  const token = await tokenOfReview();
  const own = (): Record<Keyword, Payload> => ({
    ":collaborators/remove": grant,
    ":collaborators/set-color": { ...grant, color: "red" },
    ":collaborators/set-role": grant,
    ":comments/set-visibility": { visibility: ":private" },
    ":comments/update-tag": { changes: { label: randomUUID(), color: "red" } },
    ":drafts/toggle-archived": { "draft-id": ids["branch-id"] },
    ":folders/move": { "parent-id": undefined },
    ":journal/note-day": { date: new Date().toISOString().slice(0, 10) },
    ":production/add-tag": { "tag-id": randomUUID(), "info-changes": { label: "x", color: ":red" } },
    ":production/move-tag": { "tag-id": first, "after-id": second },
    ":production/set-tag-shortcut": { "tag-id": first, "shortcut-key": "q" },
    ":production/update-tag": { "tag-id": first, "info-changes": { label: "x", color: ":red" } },
    ":reviews/conclude": { ...review, conclusion: "x" },
    ":reviews/create": { "based-on": undefined, "snapshot-id": undefined },
    ":reviews/hide": review,
    ":reviews/start": { token },
    ":schedule.call-sheet/delete-template": sheet,
    ":schedule.call-sheet/rename-template": sheet,
    ":schedule.sync/publish": { "add-strips-target": { kind: ":new" }, "snapshot-description": "x" },
    ":scripts.new/create-episodes": { topic: [":drafts", outline], "draft-id": outline },
    ":scripts/set-episode-order": { topic: [":drafts", outline], known: [episode], order: [episode] },
    ":scripts/set-status": { step: null, deadline: null, assigned: [], "assigned-from": [] },
    ":status/add": { "status-id": ":status-1" },
    ":templates/new-format": { format: {}, info: {} },
  });
  return { ids, opss, own };
}

export const payloadFor = (id: Keyword, { ids, opss, own }: World): Payload => ({
  ...ids,
  ...IN_CLASS,
  "organization-id": "school",
  emails: [IN_CLASS.email],
  name: "x",
  label: randomUUID(),
  title: "x",
  description: "x",
  text: "x",
  message: "x",
  context: "x",
  question: "x",
  content: { t: "x" },
  role: "author",
  "link?": true,
  "on?": true,
  "resolved?": true,
  "full?": true,
  "base-id": 1,
  "change-id": 1,
  "log-id": 1,
  "last-version": 0,
  serial: 1,
  "tz-offset": 60,
  "envelope-id": randomUUID(),
  "work-id": randomUUID(),
  emoji: quickEmojis[0],
  color: ":red",
  kind: ":beat",
  "status-id": ":done",
  "new-order": [":done"],
  template: { beats: [] },
  opss,
  outbox: { "base-id": 1, buffer: opss },
  changes: [{ p: [":any"], v: 1 }],
  "info-changes": { any: 1 },
  ...own()[id],
});
