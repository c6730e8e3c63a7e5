import { event } from "@client/core/loop/events";
import { storedDraft, TestBrowser } from "@client/sync/test-window";
import "@client/ui/interface-state";
import "@features/modes/translation/translation-events";
import { lookup, newId } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { orderParagraphs } from "@model/document/paragraph";
import type { Challenge } from "@model/modes/challenge";
import { translationField } from "@model/modes/translations";
import { testModel } from "@service/ai/test-model";
import { mailsTo, newScript, signedUp, type TestClient, testService } from "@service/test-client";
import { expect, onTestFinished, test, vi } from "vitest";

async function openDraft(client: TestClient, draft: string) {
  const window = await (await TestBrowser.of(client)).open(draft);
  onTestFinished(() => window.close());
  async function append(...texts: readonly (readonly [kind: `:${string}`, t: string])[]) {
    const paragraphs = texts.map(([kind, t]) => newParagraph(kind, { content: { t } }));
    const last = window.app.state.document?.["paragraph-order"].at(-1);
    const ops = [[":insert-paragraphs-after", { paragraphs, "after-paragraph-id": last }]] as const;
    window.app.dispatch(event(":test/write", { ops }));
    await window.settled();
    return paragraphs;
  }
  return { window, append };
}

test("the challenge counts by day, gives each code once and mails one report a day", async () => {
  vi.useFakeTimers({ toFake: ["Date"], shouldAdvanceTime: true, now: new Date("2026-11-01T12:00Z") });
  onTestFinished(() => void vi.useRealTimers());
  const service = await testService();
  onTestFinished(() => service.close());
  const [ada, eve] = [await signedUp(service, "Ada"), await signedUp(service, "Eve")];
  const { script, draft } = await newScript(ada);
  // A connection doesn't outlast a leap of the clock.
  async function write(words: number): Promise<void> {
    const { window, append } = await openDraft(ada, draft);
    await append([":action", "word ".repeat(words)]);
    await window.close();
  }
  const ask = async () => (await ada.ask([":nanowrimo"])) as Challenge;
  expect((await eve.mutate(":nanowrimo/set-script", { "script-id": script })).status).toBe(404);
  await ada.mutate(":nanowrimo/set-script", { "script-id": script });
  await write(2000);
  const first = await ask();
  expect(first.achievements?.map((each) => Boolean(each["ticket-code"]))).toEqual([
    true,
    false,
    false,
    false,
    false,
  ]);

  vi.setSystemTime(new Date("2026-11-03T12:00Z"));
  await write(200);
  const third = await ask();
  expect(third.days?.[2]).toEqual({
    words: 200,
    "words-total": first.days![0]!.words! + 200,
    "days-in-a-row": 1,
  });
  expect(third).toMatchObject({ "daily-goal": 1667, achievements: first.achievements });

  const changes = [{ p: [":schedule", ":reports", ":nanowrimo?"], v: true }];
  await ada.mutate(":account/update-settings", { changes });
  vi.setSystemTime(new Date("2026-11-04T07:00Z"));
  await service.restart();
  await service.restart();
  const reports = () =>
    mailsTo(service.dataDir, "ada@example.com").filter((mail) => mail.includes("Yesterday"));
  await expect.poll(reports).toEqual([expect.stringContaining("200 of 1667")]);

  vi.setSystemTime(new Date("2026-11-30T12:00Z"));
  await write(300);
  await ask();
  vi.setSystemTime(new Date("2026-12-01T00:10Z"));
  await service.restart();
  await write(5);
  await ask();
  expect(reports(), "while one still writes").toHaveLength(1);
  vi.setSystemTime(new Date("2026-12-01T07:10Z"));
  await service.restart();
  await expect.poll(() => reports().at(-1)).toContain("300 of 1667");
});

test("a scene is translated in one step, where nothing stands and the model refuses nothing", async () => {
  let answer = (_: string) => {};
  const answered = new Promise<string>((resolve) => {
    answer = resolve;
  });
  const model = await testModel(({ messages }) => (/murder/.test(messages[1]!.content) ? 400 : answered));
  onTestFinished(() => model.close());
  const service = await testService({ model: model.settings });
  onTestFinished(() => service.close());
  const ada = await signedUp(service, "Ada");
  await ada.mutate(":account/update-settings", { changes: [{ p: [":ai-features?"], v: true }] });
  const { draft } = await newScript(ada);
  const { window, append } = await openDraft(ada, draft);
  const { dispatch } = window.app;
  const [scene, action, wind] = await append(
    [":scene", "HALL"],
    [":action", "Rain."],
    [":action", "Wind."],
    // Too long to be asked about together with the others.
    [":action", "A murder. ".repeat(1000)],
    [":scene", "YARD"],
  );
  dispatch(event(":ui/set-value", { setting: ":translation-mode/new-label", value: "German" }));
  dispatch(event(":translation-mode/create"));
  const id = window.app.state.edit!["translation-mode"]!["translation-id"]!;
  async function translated() {
    await window.settled();
    const paragraphs = orderParagraphs(await storedDraft(ada, draft)).slice(-5);
    return paragraphs.map((each) => lookup(each.translations, id)?.t ?? "");
  }
  const marker = { p: 5, i: "*", m: { footnote: newId() } };
  dispatch(event(":change-content", { "paragraph-id": wind!.id, change: [marker] }));
  await window.settled();
  dispatch(event(":translation-mode/request-scene", { "translation-id": id, "scene-id": scene!.id }));
  await expect.poll(() => model.asked.length).toBe(1);
  // Files put the footnotes behind the translation themselves.
  expect(model.asked[0]?.messages.at(-1)?.content).toContain('"Wind."');
  const typed = { "paragraph-id": action!.id, field: translationField(id), change: [{ p: 0, i: "Niesel" }] };
  dispatch(event(":change-content", typed));
  answer(JSON.stringify({ translations: ["HALLE", "Regen.", "Wind!"] }));
  await expect.poll(translated).toEqual(["HALLE", "Niesel", "Wind!", "", ""]);
  dispatch(event(":undo"));
  expect(await translated()).toEqual(["", "Niesel", "", "", ""]);
  expect(window.problems).toEqual([]);
});
