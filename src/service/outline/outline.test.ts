import { randomUUID } from "node:crypto";
import { type Dict, dict, getIn, keys, lookup, newId, type Path, setOf } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import {
  type Document,
  mainOrder,
  orderParagraphs,
  type Paragraph,
  paragraphById,
} from "@model/document/paragraph";
import type { Field } from "@model/document/rich-text";
import type { OutlineToggle } from "@model/files/export-form";
import type { DocumentOperation } from "@model/operations/types";
import { beatsPath, listPath, setFieldOps } from "@model/outline/cards";
import { type Episode, seasonColumns } from "@model/outline/season";
import { boardOf, scriptOf } from "@model/outline/test-outline";
import { type Scripted, testModel } from "@service/ai/test-model";
import { exported, pagesOfPdf } from "@service/imports/test-files";
import {
  field,
  newScript,
  share,
  signedUp,
  type TestClient,
  testService,
  thenOf,
} from "@service/test-client";
import { afterAll, describe, expect, test } from "vitest";

const answers: Scripted[] = [];
const model = await testModel(() => answers.shift() ?? 400);
const service = await testService({ flavour: "kestranepro", model: model.settings });
const [ada, ben] = await Promise.all([signedUp(service, "Ada"), signedUp(service, "Ben")]);
await Promise.all([ada.connected(), ben.connected()]);
for (const client of [ada, ben])
  await client.mutate(":account/update-settings", { changes: [{ p: [":ai-features?"], v: true }] });

afterAll(async () => {
  ada.close();
  ben.close();
  model.close();
  await service.close();
});

const topicOf = (draft: string) => [":drafts", draft];

async function head(draft: string) {
  ada.send(":editor/open", { topic: topicOf(draft), "open-id": randomUUID() });
  const opened = await ada.next(":backend/opened");
  const record = lookup(opened["data"] as Dict<Path, { document: Document }>, topicOf(draft) as Path);
  return { document: record!.document, changeId: opened["change-id"] };
}

/** Without the empty line that a script starts with. */
const textOf = async (draft: string) => scriptOf(await head(draft)).replace(" _", "");

async function edit(draft: string, ...operations: readonly DocumentOperation[]) {
  const envelope = { "envelope-id": randomUUID(), "base-id": (await head(draft)).changeId };
  ada.send(":editor/opss", { ...envelope, topic: topicOf(draft), opss: [operations], "join?": true });
  await ada.next(":backend/ack");
}

/** Each letter becomes an act of one beat, with a heading and a line. */
async function writeActs(draft: string, names: string): Promise<readonly Paragraph[]> {
  const beats = [...names].map((name) =>
    newParagraph(":outline/beat", { title: { t: name }, "act-name": name.toLowerCase() }),
  );
  const text = beats.flatMap(({ id, title }) => [
    newParagraph(":scene", { content: { t: `${title?.t}1` }, "beat-id": id }),
    newParagraph(":action", { content: { t: `${title?.t}2` } }),
  ]);
  await edit(
    draft,
    [":insert-paragraphs-after", { path: beatsPath, paragraphs: beats }],
    [":insert-paragraphs-after", { path: mainOrder, paragraphs: text }],
  );
  return beats;
}

describe("a series", () => {
  const episodesOf = async (client: TestClient, bible: string) =>
    ((await client.ask([":outline/episodes", bible]))["episodes"] as Episode[]).toSorted(
      (a, b) => a.number - b.number,
    );

  async function season() {
    const created = await ada.mutate(":projects/create", { name: "Tides", kind: ":bible" });
    const project = await ada.ask([":projects", thenOf(created)["project-id"]]);
    const bible = String((await ada.ask([":scripts", project["bible-id"]]))["master-id"]);
    const beats = await writeActs(bible, "AB");
    const create = () => ada.mutate(":scripts.new/create-episodes", { topic: topicOf(bible) });
    await create();
    const [first, second] = await episodesOf(ada, bible);
    const move = {
      topic: topicOf(second!["draft-id"]),
      "target-beat-id": beats[1]!.id,
      "moved-data": { "draft-id": first!["draft-id"], "beat-id": beats[0]!.id },
    };
    return { bible, project, create, first: first!, second: second!, move };
  }

  test("each column becomes one script with its text, however often it is asked for", async () => {
    const { bible, create, second } = await season();
    await create();
    expect((await episodesOf(ada, bible)).map(({ title, number }) => [title, number])).toEqual([
      ["a", 1],
      ["b", 2],
    ]);
    expect(await textOf(second["draft-id"])).toBe("B1 B2");
    expect(boardOf(await head(bible))).toBe("");
  });

  test("a beat arrives with its text, and only once", async () => {
    const { first, second, move } = await season();
    await writeActs(first["draft-id"], "C");
    await share(ada, ben, { "script-id": first["script-id"] });
    const topic = topicOf(first["draft-id"]);
    const { "change-id": base } = await ben.ask(topic);
    ben.send(":editor/join", { topic, "base-id": base });
    await ben.next(":backend/subscribed");
    for (const _ of [1, 2]) {
      ada.send(":drafts/move-episode-beat-in", move);
      await ada.next(":backend/move-locked-beat-ins-done");
    }
    // Who writes in it learns that, but nothing of a script that is closed to them.
    const told = await ben.next(":backend/text-moved");
    expect(told).toMatchObject({ topic, name: "Ada" });
    expect(told["paragraph-ids"]).toHaveLength(2);
    expect(told["now-in"]).toBeUndefined();
    expect(await textOf(second["draft-id"])).toBe("B1 B2 A1 A2");
    expect(await textOf(first["draft-id"])).not.toContain("A");
    // What stays behind, such as alternates, is in the history of the script that it left.
    const index = await ada.ask([":snapshots/for-draft", first["draft-id"]], [":snapshots", ...topic]);
    const ids = [...keys(index["by-id"] as Dict<string, unknown>)];
    const versions = await Promise.all(
      ids.map((id) => ada.ask([":snapshot-data", { "snapshot-id": id }], [":snapshot-data", id])),
    );
    // Safe: a version holds a document.
    const texts = versions.map(({ document }) => scriptOf({ document: document as Document }));
    expect(texts).toContain("C1 C2 A1 A2");
  });

  test("a translation goes along with the text that has it", async () => {
    const { first, second, move } = await season();
    const line = orderParagraphs(await head(first["draft-id"])).find(({ content }) => content?.t === "A2")!;
    const german = { id: newId(), label: "German", "created-at": new Date() };
    const field = [":translations", german.id] as const;
    const typing = { "paragraph-id": line.id, field, change: [{ p: 0, i: "Regen" }] };
    await edit(
      first["draft-id"],
      [":set-fields", { to: dict<Field, unknown>([[field, german]]) }],
      [":change-content", typing],
    );
    ada.send(":drafts/move-episode-beat-in", move);
    await ada.next(":backend/move-locked-beat-ins-done");
    const { document } = await head(second["draft-id"]);
    expect(lookup(document.translations, german.id)?.label).toBe("German");
    expect(getIn(paragraphById({ document }, line.id), field)).toMatchObject({ t: "Regen" });
  });

  test("a beat takes a card along that begins an act in its text", async () => {
    const { first, second, move } = await season();
    const { document } = await head(first["draft-id"]);
    const line = orderParagraphs({ document }).find(({ content }) => content?.t === "A2")!;
    const moment = newParagraph(":outline/beat", { title: { t: "M" }, "act-name": "m" });
    await edit(
      first["draft-id"],
      [":insert-paragraphs-after", { path: beatsPath, paragraphs: [moment] }],
      ...setFieldOps(line, ":beat-id", moment.id),
    );
    ada.send(":drafts/move-episode-beat-in", move);
    await ada.next(":backend/move-locked-beat-ins-done");
    expect(boardOf(await head(second["draft-id"]))).toBe("B A M");
    expect(boardOf(await head(first["draft-id"]))).toBe("");
  });

  test("nothing moves out of a script that one may only read", async () => {
    const { first, second, move } = await season();
    await share(ada, ben, { "script-id": first["script-id"] }, "readonly");
    await share(ada, ben, { "script-id": second["script-id"] });
    ben.send(":drafts/move-episode-beat-in", move);
    await ben.next(":outline.move-locked/failed");
    expect(await textOf(first["draft-id"])).toBe("A1 A2");
    expect(await textOf(second["draft-id"])).toBe("B1 B2");
  });

  test("everybody finds the same order, whichever episodes they see", async () => {
    const created = await ada.mutate(":projects/create", { name: "Flood", kind: ":bible" });
    const { "bible-id": script } = await ada.ask([":projects", thenOf(created)["project-id"]]);
    const bible = String((await ada.ask([":scripts", script]))["master-id"]);
    await writeActs(bible, "ABCDEF");
    await ada.mutate(":scripts.new/create-episodes", { topic: topicOf(bible) });
    const ids = Object.fromEntries(
      (await episodesOf(ada, bible)).map(({ title, "script-id": id }) => [title, id]),
    );
    const names = new Map(Object.entries(ids).map(([name, id]) => [id, name]));
    for (const each of [script, ids["c"], ids["f"]]) await share(ada, ben, { "script-id": each });
    const seen = async (client: TestClient) => {
      const found = await client.ask([":outline/episodes", bible]);
      const all = [...(found["episodes"] as Episode[]), ...(found["hidden"] as Episode[])];
      return seasonColumns([], all).map(({ episode }) => {
        const name = names.get(episode!["script-id"])!;
        return episode!.number + (episode!.hidden ? `(${name})` : name);
      });
    };
    const stored = (given: string) => [...given].map((name) => ids[name] ?? name);
    const order = (client: TestClient, known: string, given: string) =>
      client.mutate(":scripts/set-episode-order", {
        topic: topicOf(bible),
        known: stored(known),
        order: stored(given),
      });
    const both = async () => [(await seen(ada)).join(" "), (await seen(ben)).join(" ")];

    await order(ben, "abcdef", "fabcde");
    expect(await both()).toEqual(["1f 2a 3b 4c 5d 6e", "1f 2(a) 3(b) 4c 5(d) 6(e)"]);
    // From windows that don't know of that yet; "X" is a planned column.
    await order(ada, "abcdef", "cabdef");
    await order(ben, "abcdef", "Xabcdef");
    expect(await both()).toEqual(["2c 3f 4a 5b 6d 7e", "2c 3f 4(a) 5(b) 6(d) 7(e)"]);
    await ada.mutate(":scripts/archive", { "script-id": ids["a"] });
    await ada.mutate(":scripts/delete", { "script-id": ids["b"] });
    expect((await both())[0]).toBe("2c 3f 4(a) 5(b) 6d 7e");
    await order(ada, "Xcfabde", "cfaed");
    expect(await both()).toEqual(["1c 2f 3(a) 4e 5d", "1c 2f 3(a) 4(e) 5(d)"]);
    // The planned columns stand the other way round by now.
    const [x, y] = await writeActs(bible, "XY");
    Object.assign(ids, { X: x!.id, Y: y!.id });
    await order(ben, "cfaedYX", "faedYcX");
    expect((await both())[1]).toBe("1f 2(a) 3(e) 4(d) 7c");
  });

  test("a season that is numbered from 201 on goes on so, whatever is planned in it", async () => {
    const { bible, first, second } = await season();
    const [a, b] = [first, second].map((episode) => episode["script-id"]);
    for (const [index, id] of [a, b].entries())
      await ada.mutate(":scripts/update", {
        "script-id": id,
        "info-changes": dict([[[":episode"], 201 + index]]),
      });
    const [x] = await writeActs(bible, "X");
    const order = (known: readonly unknown[], wanted: readonly unknown[]) =>
      ada.mutate(":scripts/set-episode-order", { topic: topicOf(bible), known, order: wanted });
    const numbers = async () => (await episodesOf(ada, bible)).map(({ title, number }) => title + number);
    await order([a, b], [a, b, x!.id]);
    expect(await numbers()).toEqual(["a201", "b202"]);
    await order([a, b, x!.id], [b, x!.id, a]);
    expect(await numbers()).toEqual(["b201", "a203"]);
    await ada.mutate(":scripts.new/create-episodes", { topic: topicOf(bible) });
    expect(await numbers()).toEqual(["b201", "x202", "a203"]);
  });

  test("what is planned in a copy of the season outline moves no episode, and its writers alone order none", async () => {
    const { bible, project, first, second } = await season();
    const copy = await newScript(ada, { "project-id": project["id"], "script-id": project["bible-id"] });
    await share(ada, ben, { "script-id": copy.script });
    const [x] = await writeActs(copy.draft, "X");
    const [a, b] = [first, second].map((episode) => episode["script-id"]);
    const order = (client: TestClient, ...wanted: unknown[]) =>
      client.mutate(":scripts/set-episode-order", {
        topic: topicOf(copy.draft),
        known: [a, b, x!.id],
        order: wanted,
      });
    const numbers = async () => (await episodesOf(ada, bible)).map(({ title, number }) => title + number);
    await order(ada, x!.id, a, b);
    expect(await numbers()).toEqual(["a1", "b2"]);
    await order(ben, b, a, x!.id);
    expect(await numbers()).toEqual(["a1", "b2"]);
    await order(ada, b, a, x!.id);
    expect(await numbers()).toEqual(["b1", "a2"]);
  });

  test.each([
    ["the season outline", "script-id", "author"],
    // As for the outline itself, all that is around the draft stays closed.
    ["its main draft", "draft-id", null],
  ])("whoever writes in %s alone keeps the beats that become episodes", async (_, level, roleInScript) => {
    const created = await ada.mutate(":projects/create", { name: "Ebb", kind: ":bible" });
    const { "bible-id": script } = await ada.ask([":projects", thenOf(created)["project-id"]]);
    const bible = String((await ada.ask([":scripts", script]))["master-id"]);
    await share(ada, ben, { [level]: level === "draft-id" ? bible : script });
    const [beat] = await writeActs(bible, "A");
    await ada.mutate(":scripts.new/create-episodes", { topic: topicOf(bible) });
    const [episode] = await episodesOf(ben, bible);
    expect(episode?.beats.map(({ id }) => id)).toEqual([beat!.id]);
    expect((await ben.ask(topicOf(episode!["draft-id"])))["role"]).toBe("author");
    expect((await ben.ask([":scripts", episode?.["script-id"]]))["role"]).toBe(roleInScript);
  });

  /** A character of the season, whom an episode's beat names. */
  async function writeHero(bible: string, episode: Episode): Promise<void> {
    const hero = newParagraph(":outline/character", { title: { t: "Hero" }, content: { t: "A secret" } });
    await edit(bible, [":insert-paragraphs-after", { path: listPath("characters"), paragraphs: [hero] }]);
    await edit(episode["draft-id"], ...setFieldOps(episode.beats[0]!, ":refs", dict([[hero.id, true]])));
  }

  test("the names of the season's cards go along with an episode, and nothing else of them", async () => {
    const { bible, first } = await season();
    await writeHero(bible, first);
    const scope = { "draft-id": first["draft-id"], outline: true };
    const review = thenOf(await ada.mutate(":reviews/create", scope))["review-id"];
    const reviewed = await ada.ask([":reviews/data", review]);
    const project = thenOf(await ada.mutate(":projects/create", { name: "Elsewhere" }))["project-id"];
    await ada.mutate(":scripts/move-to-project", { "script-id": first["script-id"], "project-id": project });
    for (const document of [reviewed["document"] as Document, (await head(first["draft-id"])).document]) {
      const cards = orderParagraphs({ document }, listPath("characters"));
      expect(cards.map(({ title, content }) => [title?.t, content?.t])).toEqual([["Hero", undefined]]);
    }
  });

  test("a printed outline has what its board shows of the series", async () => {
    const { bible, project, first } = await season();
    await writeActs(bible, "C");
    await writeHero(bible, first);
    await share(ada, ben, { "script-id": project["bible-id"] });
    await share(ada, ben, { "script-id": first["script-id"] });
    const toggles = setOf<OutlineToggle>([":show-title", ":show-chars-names", ":show-page-number"]);
    const settings = { "section-toggles": { beats: toggles, characters: toggles } };
    const printed = async (client: TestClient, draft: string) => {
      const params = { format: ":pdf", "outline?": true, "export-settings": settings };
      const [page = ""] = await pagesOfPdf(await exported(client, draft, params));
      return page.replace(/\s+/g, " ").trim();
    };
    const characters = "CHARACTERS Hero BEATS";
    expect(await printed(ada, bible)).toContain(`${characters} A A Characters: Hero B B C C`);
    expect(await printed(ben, bible)).toMatch(/BEATS A A Characters: Hero C C$/);
    expect(await printed(ben, first["draft-id"])).toContain(`${characters} A Characters: Hero Page 1`);
  });

  test("the season outline and its episodes are each shown by their own rights", async () => {
    const { bible, project, first } = await season();
    await share(ada, ben, { "script-id": first["script-id"] });
    expect(await ben.ask([":outline/bible", first["script-id"]])).toEqual({});
    await share(ada, ben, { "script-id": project["bible-id"] });
    expect(field((await ben.ask([":outline/bible", first["script-id"]]))["bible"], "id")).toBe(bible);
    expect((await episodesOf(ben, bible)).map(({ title }) => title)).toEqual(["a"]);
    const reported = await ben.ask([":reports/bible", project["id"]]);
    expect(JSON.stringify(reported["scenes"])).toContain("A1");
    expect(JSON.stringify(reported["scenes"])).not.toContain("B1");
  });
});

describe("the assistant", () => {
  const beat = (text: string, level: number) => ({ text, synopsis: `About ${text}`, level });

  test("drafts an outline for the window that asked", async () => {
    const { draft } = await newScript(ada);
    answers.push(JSON.stringify({ beats: [beat("A", 1), beat("B", 2), beat("C", 1)] }));
    ada.send(":ai.outlining/run", { topic: topicOf(draft), "idea-rt": { t: "A flood" }, length: "short" });
    const { changes } = await ada.next(":ai.outlining.backend/done");
    expect(changes).toMatchObject([{ text: "A" }, { text: "B" }, { text: "C" }]);
    expect(boardOf(await head(draft))).toBe("");
    expect(model.asked.at(-1)?.messages.at(-1)?.content).toContain("A flood");
  });

  test("is asked again when it names a beat that doesn't exist, and changes nothing itself", async () => {
    const { draft } = await newScript(ada);
    const [, b] = await writeActs(draft, "AB");
    answers.push(...["b9", "b2"].map((id) => JSON.stringify({ changes: [{ change: "remove", id }] })));
    ada.send(":ai.outlining.question/run", { topic: topicOf(draft), "question-rt": { t: "Shorter" } });
    const { changes } = await ada.next(":ai.outlining.session.backend/changes");
    expect(changes).toEqual([{ change: "remove", id: b?.id }]);
    expect(boardOf(await head(draft))).toBe("a: A | b: B");
  });

  test("isn't asked for a reader", async () => {
    const { script, draft } = await newScript(ada);
    await share(ada, ben, { "script-id": script }, "readonly");
    const before = model.asked.length;
    ben.send(":ai.outlining/run", { topic: topicOf(draft), "idea-rt": { t: "A flood" } });
    await ben.next(":ai.outlining.backend/error");
    expect(model.asked).toHaveLength(before);
  });
});
