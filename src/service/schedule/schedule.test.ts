import { randomUUID } from "node:crypto";
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { storedDraft, TestBrowser, TestWindow } from "@client/sync/test-window";
import { type Dict, dict, type Keyword, values } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { orderParagraphs } from "@model/document/paragraph";
import { taggingsByScene } from "@model/production/breakdown";
import { documentTaggings, taggingTitle } from "@model/production/taggings";
import { sortProductionTags, tagOfKind } from "@model/production/tags";
import type { ProductionTag, ProjectProduction } from "@model/production/types";
import {
  boardById,
  boardOrder,
  boardStripIds,
  idsOf,
  inboxOrder,
  itemsOf,
  mainBoard,
  plainLabel,
  resourceById,
  scheduleBoards,
  schedulePath,
  scheduleResources,
  scriptVersions,
  stripById,
} from "@model/schedule/document";
import { appendOps, setFieldsOps } from "@model/schedule/operations/basics";
import { changeCategoryOps } from "@model/schedule/operations/categories";
import { newResource } from "@model/schedule/operations/resource-links";
import { dropRowsOps } from "@model/schedule/operations/rows";
import { appendBoardOps } from "@model/schedule/operations/versions";
import { missingTaggingsOps } from "@model/schedule/publishing/missing-taggings";
import { type ScheduleStatus, suggestedEpisode } from "@model/schedule/publishing/status";
import { scriptTitle } from "@model/schedule/strip-lists";
import { taggedScript, testSettings } from "@model/schedule/test-schedule";
import type { Snapshot } from "@model/snapshots/snapshots";
import { field, newScript, share, signedUp, type TestClient, testService } from "@service/test-client";
import { TestWriter } from "@service/test-writer";
import { afterAll, beforeAll, describe, expect, test } from "vitest";

// New York changes its clocks in the night before 14 March 2027.
const midnights = ["2027-03-13T05:00Z", "2027-03-14T05:00Z"].map((time) => Date.parse(time) / 1000);
const newYork = { latitude: 40.71, longitude: -74 };
const providerAnswers: Readonly<Record<string, unknown>> = {
  "/search": [{ osm_type: "way", osm_id: 7, display_name: "Pier 7, New York" }, { unusable: true }],
  "/lookup": [{ lat: "40.71", lon: "-74" }],
  "/v1/forecast": {
    daily: {
      time: midnights,
      weather_code: [0, 63],
      temperature_2m_max: [50, 44],
      temperature_2m_min: [35, 31],
    },
  },
};

let provider: Server;
let service: Awaited<ReturnType<typeof testService>>;
let ada: TestClient;
let bob: TestClient;
let eve: TestClient;

beforeAll(async () => {
  provider = createServer((request, response) => {
    const { pathname, searchParams } = new URL(request.url!, "http://provider");
    response.statusCode = searchParams.get("q") === "broken" ? 500 : 200;
    response.end(JSON.stringify(providerAnswers[pathname]));
  });
  await new Promise<void>((resolve) => provider.listen(0, "127.0.0.1", resolve));
  const address = { url: `http://127.0.0.1:${(provider.address() as AddressInfo).port}`, key: undefined };
  service = await testService({ places: address, weather: address });
  [ada, bob, eve] = [
    await signedUp(service, "Ada"),
    await signedUp(service, "Bob"),
    await signedUp(service, "Eve"),
  ];
});

afterAll(async () => {
  for (const client of [ada, bob, eve]) client.close();
  await service.close();
  provider.close();
});

const result = async (client: TestClient, id: Keyword, params: object) =>
  field((await client.mutate(id, params)).body, "then-params");

const settled = (writer: TestWriter) => expect.poll(() => writer.isSettled).toBe(true);

async function opened(client: TestClient, draft: string): Promise<TestWriter> {
  client.close();
  const writer = new TestWriter(client, draft);
  client.connect();
  await settled(writer);
  return writer;
}

const newProject = async (client: TestClient) => ({
  "project-id": field(await result(client, ":projects/create", { name: "Harbor" }), "project-id"),
});

/** A project of Ada's and Bob's with a script of two scenes, and its schedule. */
async function production() {
  const project = await newProject(ada);
  await share(ada, bob, project);
  const { script, draft } = await newScript(ada, project);
  const writer = await opened(ada, draft);
  const first = orderParagraphs(writer);
  const paragraphs = orderParagraphs({
    document: taggedScript([
      ["INT. PIER - DAY", "MARA"],
      ["EXT. BOAT - NIGHT", "JON"],
    ]),
  });

  writer.write(
    [":insert-paragraphs-after", { paragraphs, "after-paragraph-id": first.at(-1)!.id }],
    [":remove-paragraphs-after", { paragraphs: first, "after-paragraph-id": null }],
  );
  await settled(writer);
  const made = await Promise.all(
    [ada, bob].map((client) => result(client, ":projects/create-schedule", project)),
  );
  const scheduleIds = made.map((each) => field(each, "schedule-master-id") as string);
  const version = { "draft-id": draft, "change-id": writer.changeId };
  return { project, script, version, scheduleIds, scheduleId: scheduleIds[0]! };
}

describe("publishing", () => {
  test("two who publish at once get one schedule and one version of the script, which an open window receives", async () => {
    const { project, script, version, scheduleIds, scheduleId } = await production();
    expect(scheduleIds[1]).toBe(scheduleId);
    const watcher = await opened(bob, scheduleId);
    await Promise.all([ada, bob].map((client) => client.mutate(":schedule.sync/publish", version)));
    await expect.poll(() => scriptVersions(watcher, script)).toMatchObject([version]);
    expect(await bob.ask([":project/schedule-status", project["project-id"]])).toMatchObject({
      "schedule-master-id": scheduleId,
      "script-count": 1,
    });
    expect(scriptVersions(await opened(ada, scheduleId), script)).toHaveLength(1);
  });

  test.each([false, true])(
    "the script's version is dated by its publishing, also if it was kept before: %s",
    async (wasKept) => {
      const { version } = await production();
      const draft = version["draft-id"];
      if (wasKept) await ada.mutate(":snapshots/of-head", { "draft-id": draft });
      const written = Date.now();
      await expect.poll(() => Date.now()).toBeGreaterThan(written);
      await ada.mutate(":schedule.sync/publish", version);
      const index = await ada.ask([":snapshots/for-draft", draft], [":snapshots", ":drafts", draft]);
      const all = [...values(field(index, "by-id") as Dict<string, Snapshot>)];
      const published = all.find((each) => each["change-id"] === version["change-id"]);
      expect(published?.description).toBe("Production draft");
      expect(published!["taken-at"].getTime()).toBeGreaterThan(written);
    },
  );

  test("an archived episode keeps its number from the next one", async () => {
    const { project, script } = await production();
    await ada.mutate(":scripts/update", { "script-id": script, "info-changes": dict([[[":episode"], 1]]) });
    const next = await newScript(ada, project);
    await ada.mutate(":scripts/archive", { "script-id": script });
    const status = await ada.ask([":project/schedule-status", project["project-id"]]);
    // Safe: the service's own answer.
    expect(suggestedEpisode(status["script-infos"] as ScheduleStatus["script-infos"], next.script)).toBe(2);
  });

  test.each(["the line returns", "the desk has a line again"])(
    "what is planned without a line goes on in the version that replaced the board, when %s",
    async (how) => {
      const { version, scheduleId } = await production();
      const publish = (params: object) => bob.mutate(":schedule.sync/publish", { ...version, ...params });
      await publish({ "add-strips-target": { kind: ":new" } });
      const browser = await TestBrowser.of(ada);
      const window = await browser.open(scheduleId);
      await window.settled();
      const board = mainBoard(window.state)!;
      const [strip] = boardStripIds(window.state, board.id);
      window.disconnect();
      await window.until(() => !window.state.edit?.["subscribed?"]);
      const target = { "board-id": board.id, list: ":board-order", "append?": true } as const;
      window.write(...dropRowsOps(window.state, [strip!], target));
      window.write(...setFieldsOps(stripById(window.state, strip), { "shoot-duration": 90 }));
      await window.stored();

      const writer = await opened(bob, version["draft-id"]);
      const last = orderParagraphs(writer).at(-1)!;
      writer.write([
        ":insert-paragraphs-after",
        {
          paragraphs: [newParagraph(":scene", { content: { t: "INT. CELLAR - DAY" } })],
          "after-paragraph-id": last.id,
        },
      ]);
      await settled(writer);
      await publish({ "change-id": writer.changeId, "update-board-id": board.id });

      let next = window;
      if (how === "the line returns") window.reconnect();
      else {
        window.crash();
        next = new TestWindow(browser, false);
        next.leave();
      }
      const plan = async () => {
        const state = await storedDraft(bob, scheduleId);
        const { id } = mainBoard(state)!;
        return [
          id !== board.id,
          inboxOrder(state, id).length,
          itemsOf(state, boardOrder(state, id), stripById),
        ];
      };
      await expect.poll(plan).toMatchObject([true, 2, [{ "shoot-duration": 90 }]]);
      next.crash();
    },
  );

  test("an update goes through while somebody types in the schedule without a pause", async () => {
    const { version, scheduleId } = await production();
    const publish = (params: object) => ada.mutate(":schedule.sync/publish", { ...version, ...params });
    await publish({ "add-strips-target": { kind: ":new" } });
    const writer = await opened(bob, scheduleId);
    const board = mainBoard(writer)!;
    const strip = stripById(writer, boardStripIds(writer, board.id)[0])!;
    let letters = 0;
    let isPublished = false;
    const typing = async () => {
      for (; !isPublished; letters++) {
        const change = [{ p: 0, i: "a" }];
        writer.write([":change-content", { "paragraph-id": strip.id, field: ":notes", change }]);
        while (!writer.isSettled) await new Promise(setImmediate);
      }
    };
    const typed = typing();
    const script = await opened(ada, version["draft-id"]);
    script.write([":insert-paragraphs-after", { paragraphs: [newParagraph(":action")] }]);
    await settled(script);
    const { status } = await publish({ "change-id": script.changeId, "update-board-id": board.id });
    isPublished = true;
    await typed;
    expect(status).toBe(200);
    const state = await storedDraft(bob, scheduleId);
    expect(boardById(state, board.id)?.["upgraded-to"]).toBeTruthy();
    expect(stripById(state, strip.id)?.notes?.t).toHaveLength(letters);
  });

  test("a character who was renamed in the script keeps the actor", async () => {
    const { project, version, scheduleId } = await production();
    const publish = async (writer: TestWriter) => {
      const made = await result(ada, ":projects/create-schedule", project);
      const tags = field(made, "tags") as readonly ProductionTag[];
      writer.write(...missingTaggingsOps(taggingsByScene(tags, { document: writer.document })));
      await settled(writer);
      await ada.mutate(":schedule.sync/publish", { ...version, "change-id": writer.changeId });
    };
    const writer = await opened(ada, version["draft-id"]);
    await publish(writer);
    const cast = async () =>
      scheduleResources(await storedDraft(bob, scheduleId)).filter(
        (each) => each["tag-kind"] === ":tag/cast",
      );
    const [mara] = await cast();
    const cue = orderParagraphs(writer).find(({ content }) => content?.t === "MARA")!;
    const change = [
      { p: 0, d: "MARA" },
      { p: 0, i: "NORA" },
    ];
    writer.write([":change-content", { "paragraph-id": cue.id, change }]);
    await publish(writer);
    expect((await cast()).map((each) => [plainLabel(each), each["int-id"]])).toEqual([
      ["Nora", mara!["int-id"]],
      ["Jon", 2],
    ]);
    expect((await cast())[0]!.id).toBe(mara!.id);
    const elements = () => documentTaggings({ document: writer.document }).map(taggingTitle).sort().join(" ");
    await expect.poll(elements).toBe("Boat Jon Nora Pier");
  });

  test("whoever has the script alone gets nothing of the project's schedule", async () => {
    const { project, script, version, scheduleId } = await production();
    await share(ada, eve, { "script-id": script });
    for (const [id, params] of [
      [":projects/create-schedule", project],
      [":schedule.sync/publish", version],
    ] as const)
      expect(await result(eve, id, params)).toBeUndefined();
    expect((await eve.query(":project/schedule-status", project["project-id"])).status).not.toBe(200);
    expect(scriptVersions(await opened(ada, scheduleId), script)).toEqual([]);
  });

  test("the schedule of a deleted project is archived with its owner", async () => {
    const { project, version, scheduleId } = await production();
    await ada.mutate(":schedule.sync/publish", version);
    const contact = await result(ada, ":contacts/create", { ...project, attributes: { name: "Mara" } });
    expect((await bob.mutate(":projects/delete", project)).status).toBe(422);
    expect((await ada.mutate(":projects/delete", project)).status).toBe(200);
    const { "script-id": id } = await ada.ask([":draft-infos", scheduleId]);
    expect((await ada.ask([":desk"]))["script-ids"]).toContain(id);
    expect(await ada.ask([":scripts", id])).toMatchObject({ role: "owner", "archived?": true });
    expect((await bob.query(":drafts", scheduleId)).status).toBe(404);
    // Its call sheets name the crew.
    const people = [":contacts/info", field(contact, "contact-id")] as const;
    expect(await ada.ask([...people])).toMatchObject({ name: "Mara" });
    expect((await bob.query(...people)).status).toBe(404);
  });

  test("a schedule that goes to another project keeps its cast", async () => {
    const { project, scheduleId } = await production();
    const made = await result(ada, ":projects/create-schedule", project);
    const cast = tagOfKind(field(made, "tags") as readonly ProductionTag[], ":tag/cast")!;
    const actor = newResource([], cast, "Mara");
    const writer = await opened(ada, scheduleId);
    writer.write(...appendOps(writer, schedulePath(":resources"), [actor]));
    await settled(writer);

    const other = await newProject(ada);
    const { script } = await newScript(ada, other);
    const tag = { "tag-id": randomUUID(), "info-changes": { label: "Dragons" } };
    await ada.mutate(":production/add-tag", { ...tag, "script-id": script });
    const { "script-id": schedule } = await ada.ask([":draft-infos", scheduleId]);
    await ada.mutate(":scripts/move-to-project", { ...other, "script-id": schedule });

    const mara = resourceById(await storedDraft(ada, scheduleId), actor.id);
    const categories = (await ada.ask([":scripts", schedule]))["project-production"];
    expect(tagOfKind(sortProductionTags(categories as ProjectProduction), ":tag/cast")?.id).toBe(
      mara?.["tag-id"],
    );
  });

  test("in another project an element stays in the category that a scheduler gave it", async () => {
    const { project, script, version, scheduleId } = await production();
    // Safe: the service's own answer.
    const tags = field(await result(ada, ":projects/create-schedule", project), "tags") as ProductionTag[];
    const text = await opened(ada, version["draft-id"]);
    text.write(...missingTaggingsOps(taggingsByScene(tags, { document: text.document })));
    await settled(text);
    await ada.mutate(":schedule.sync/publish", { ...version, "change-id": text.changeId });
    const writer = await opened(ada, scheduleId);
    const cast = scheduleResources(writer).filter((each) => each["tag-kind"] === ":tag/cast");
    writer.write(...changeCategoryOps(writer, idsOf(cast), tagOfKind(tags, ":tag/extra")!)!);
    await settled(writer);

    const other = await newProject(ada);
    const tag = { "tag-id": randomUUID(), "info-changes": { label: "Dragons" } };
    await ada.mutate(":production/add-tag", { ...tag, "script-id": (await newScript(ada, other)).script });
    const { "script-id": schedule } = await ada.ask([":draft-infos", scheduleId]);
    for (const id of [schedule, script])
      await ada.mutate(":scripts/move-to-project", { ...other, "script-id": id });
    const { changeId } = await opened(ada, version["draft-id"]);
    await ada.mutate(":schedule.sync/publish", { ...version, "change-id": changeId });
    const state = await storedDraft(ada, scheduleId);
    const kinds = cast.map(({ id }) => resourceById(state, id)?.["tag-kind"]);
    expect(kinds).toEqual([":tag/extra", ":tag/extra"]);
  });

  test("whoever has the schedule alone learns what to head its papers with", async () => {
    const { project, version, script, scheduleId } = await production();
    await ada.mutate(":scripts/update", { "script-id": script, fields: { title: "Flood" } });
    await ada.mutate(":schedule.sync/publish", version);
    await share(ada, eve, { "draft-id": scheduleId });
    const { "script-id": id } = await eve.ask([":draft-infos", scheduleId]);
    const { name } = await ada.ask([":projects", project["project-id"]]);
    expect(await eve.ask([":scripts", id])).toMatchObject({ "project-name": name });
    expect(scriptTitle(await opened(eve, scheduleId), script)).toBe("Flood");
    expect((await eve.query(":projects", project["project-id"])).status).not.toBe(200);
  });

  test("whoever made the schedule has no more right to it than their role in the project gives", async () => {
    const [project, own] = [await newProject(ada), await newProject(bob)];
    await share(ada, bob, project);
    const draft = field(await result(bob, ":projects/create-schedule", project), "schedule-master-id");
    const schedule = { "script-id": (await ada.ask([":draft-infos", draft]))["script-id"] };
    const { "member-ids": members } = await ada.ask([":projects", project["project-id"]]);
    // Ada's own can't be changed.
    for (const id of members as string[])
      await ada.mutate(":collaborators/set-role", { "collaborator-id": id, role: "readonly" });
    expect((await bob.mutate(":scripts/delete", schedule)).status).not.toBe(200);
    expect((await bob.mutate(":scripts/move-to-project", { ...schedule, ...own })).status).not.toBe(200);
    expect((await ada.mutate(":scripts/delete", schedule)).status).toBe(200);
  });

  test("a board that is gone is refused, and nothing is published", async () => {
    const { script, version, scheduleId } = await production();
    const gone = { ...version, "update-board-id": newParagraph(":action").id };
    expect(JSON.stringify((await ada.mutate(":schedule.sync/publish", gone)).body)).toContain("is gone");
    expect(scriptVersions(await opened(ada, scheduleId), script)).toEqual([]);
  });

  test("a window may set up a board, but not write what was published", async () => {
    const { version, scheduleId } = await production();
    await ada.mutate(":schedule.sync/publish", version);
    const writer = await opened(bob, scheduleId);
    writer.write(
      ...appendBoardOps({ document: writer.document }, { settings: testSettings }, new Date()).ops,
    );
    await settled(writer);
    expect(scheduleBoards(await opened(ada, scheduleId))[0]?.["inbox-order"]).toHaveLength(2);
    writer.write([":set-fields", { to: dict([[":scripts", {}]]) }]);
    await expect.poll(() => writer.problems).not.toEqual([]);
  });
});

describe("places and weather", () => {
  let topic: readonly string[];
  beforeAll(async () => {
    topic = [":drafts", (await newScript(ada)).draft];
    for (const client of [ada, eve]) {
      client.close();
      client.onMessage = () => {};
      client.received.length = 0;
      await client.connected();
    }
  });

  const search = (client: TestClient, query: string) => {
    client.send(":autocompleter.maps/search", { topic, "input-id": "address", query });
    return client.next(":autocompleter.maps/found");
  };

  test("an author finds a place; a stranger and a failing provider give an empty answer", async () => {
    expect(await search(ada, "pier")).toMatchObject({
      results: [{ "place-id": "W7", description: "Pier 7, New York" }],
    });
    expect(await search(eve, "pier")).toMatchObject({ results: [] });
    expect(await search(ada, "broken")).toMatchObject({ results: [] });
    ada.send(":autocompleter.maps/place-details", { topic, "resource-id": "pier", "place-id": "W7" });
    expect(await ada.next(":schedule.resource/place-details-fetched")).toMatchObject({
      ...newYork,
      "resource-id": "pier",
    });
  });

  test.each([
    ["2027-03-13", { "forecast-date": "2027-03-13", "tz-offset": -300, conditions: "Clear" }],
    ["2027-03-14", { "forecast-date": "2027-03-14", "tz-offset": -240, conditions: "Rain" }],
    ["2027-06-01", { "forecast-date": "2027-03-14" }],
    ["2027-03-01", { error: "There is no forecast for a day that has passed." }],
  ])("the forecast for %s", async (date, expected) => {
    ada.send(":schedule/fetch-weather", { topic, "day-id": "day", date, ...newYork });
    expect(await ada.next(":schedule/weather-fetched")).toMatchObject({ ...expected, "day-id": "day" });
  });
});
