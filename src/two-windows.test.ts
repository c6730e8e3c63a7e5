// What somebody changes stays, whatever form of another one stood open meanwhile, and every window shows it.
import { type AppEvent, event } from "@client/core/loop/events";
import { isSaving } from "@client/core/records/mutate";
import { topic } from "@client/core/routes/topics";
import { accountSettingPath } from "@client/core/state/account-settings";
import type { State } from "@client/core/state/state";
import { oneWriter, TestBrowser, type TestWindow } from "@client/sync/test-window";
import type { TextFields } from "@features/desk/scripts/unsent-changes";
import { conclusionText } from "@features/reviews/queries";
import { getIn, lookup, type Path } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import type { DraftId } from "@model/document/paragraph";
import { mainOrder, orderIds, orderParagraphs } from "@model/document/paragraph";
import { newScript, share, signedUp, testService, thenOf } from "@service/test-client";
import { afterAll, afterEach, beforeAll, describe, expect, onTestFinished, test, vi } from "vitest";
import "./features";
import "./late";

// Each test makes a new script and waits for saves to travel between windows and the service,
// which may take longer than Vitest's usual five seconds.
vi.setConfig({ testTimeout: 60_000 });

/**
 * One service and its accounts last for the whole file, so whatever a test saves in an account is
 * still there for the next one.
 */
const { service, client: ada } = await oneWriter(testService({ flavour: "kestranepro" }));
const bob = await signedUp(service, "Bob");
/**
 * Promise.all keeps the order of its input, so the first id is Ada's whichever answer comes first.
 */
const [adaId, bobId] = await Promise.all(
  [ada, bob].map(async (client) => String((await client.ask([":current-account"]))["id"])),
);
const browsers = { ada: await TestBrowser.of(ada), bob: await TestBrowser.of(bob) };
const windows: TestWindow[] = [];
/**
 * Set anew by each `open`. The tables of tests are built while the file loads, before any script
 * exists, so whatever needs these ids reads them inside a function.
 */
let script = "";
let draft = "";

beforeAll(() => ada.connected());
afterAll(() => service.close());
afterEach(() => {
  // `splice(0)` empties the list as it hands the windows over, so the next `open` returns only its
  // own windows and its first one is at index 0.
  for (const window of windows.splice(0)) window.close();
});

/** Two windows in a new script. */
async function open(...writers: readonly (keyof typeof browsers)[]) {
  // Must come first: `ofScript` and the windows below read the ids assigned here.
  ({ script, draft } = await newScript(ada, { title: "Tide", subtitle: "A play" }));
  // Bob needs his share before his window opens the draft.
  if (writers.includes("bob")) await share(ada, bob, ofScript(), "admin");
  // Opened one after another, so the windows come back in the order of the writers.
  for (const writer of writers) windows.push(await browsers[writer].open(draft, { run: ["subscribe"] }));
  // Each window must know the title "Tide" before a test goes on, since the steps below name it as
  // the text they were typed from.
  for (const window of windows) {
    await window.settled();
    await window.until(() => getIn(window.state, [":scripts", script, ":title"]) === "Tide");
  }
  // The type promises two windows. With a single writer the second is undefined, so such callers
  // take only the first.
  return windows as [TestWindow, TestWindow];
}

const send = (window: TestWindow, ...events: readonly AppEvent[]) => {
  for (const each of events) window.app.dispatch(each);
};

const ofScript = () => ({ "script-id": script });
/**
 * `from` is what the form showed when typing began. With it a late form can be merged rather than
 * win outright: "Tide" to "Low Tide" on top of a saved "Tide house" is expected to give "Low Tide
 * house".
 */
const write = (fields: TextFields, from: TextFields) =>
  event(":scripts/update-fields", { ...ofScript(), fields, "typed-from": from });
const setName = (value: string) => event(":ui/set-value", { setting: ":scripts/rename-title", value });
/**
 * Takes the event that the open prompt holds as its answer. It must be read after `ask` has run in
 * the same window; with no prompt open it throws.
 */
const answer = ({ state }: TestWindow) => state.edit!.ui!.prompt!.then as AppEvent;

const openStatus = () => event(":script-status/open", ofScript());
const assign = (id: string) => event(":script-status/toggle-assignee", { "user-id": id });
/**
 * Carries no ids of its own: what it saves was filled in by `openStatus` and the events after it.
 */
const setStatus = event(":scripts/set-status", {});
const done = { kind: ":beat", "status-id": ":done" } as const;
const deadline = { year: 2040, month: 1, day: 12 };

/**
 * Steps are functions so that they run inside the test, when the script's id is known and the
 * window's prompt can be read.
 */
type Steps = (window: TestWindow) => readonly AppEvent[];

const toTideHouse: Steps = () => [write({ title: "Tide house" }, { title: "Tide" })];
const toFilm: Steps = () => [write({ subtitle: "A film" }, { subtitle: "A play" })];
const toLowTide: Steps = () => [write({ title: "Low Tide" }, { title: "Tide" })];
const toSaltMarsh: Steps = () => [write({ title: "Salt Marsh" }, { title: "Tide" })];
/**
 * Stops with the prompt open and its field filled in; `confirm` sends the answer later, after the
 * co-writer's change.
 */
const askFor = (name: string) => () => [event(":scripts/start-rename", ofScript()), setName(name)];
const ask: Steps = askFor("Low Tide");
const confirm: Steps = (window) => [answer(window)];
/**
 * Leaves out `setStatus`, so Ada's form stays open while Bob saves his.
 */
const assignAda: Steps = () => [openStatus(), assign(adaId!)];
const confirmStatus: Steps = () => [setStatus];

const label = "Shot";
const color = ":teal";

// After the two texts for the test's name come Ada's opening steps, Bob's steps, Ada's confirming
// steps, the path below the script and what must be found there. Where both replace the same word,
// both words stay, the saved one first: "Tide" became "Salt Marsh" for Bob and "Harbour" for Ada,
// which gives "Salt Marsh Harbour". The order in `assigned` counts too, since `toMatchObject`
// compares arrays item by item.
test.each<[string, string, Steps, Steps, Steps, Path, object]>([
  ["the document's info", "the same", () => [], toTideHouse, toLowTide, [], { title: "Low Tide house" }],
  [
    "the document's info",
    "another",
    () => [],
    toFilm,
    toLowTide,
    [],
    { title: "Low Tide", subtitle: "A film" },
  ],
  ["a script's name", "the same", ask, toTideHouse, confirm, [], { title: "Low Tide house" }],
  [
    "a script's new name",
    "the same",
    askFor("Harbour"),
    toSaltMarsh,
    confirm,
    [],
    { title: "Salt Marsh Harbour" },
  ],
  ["a script's name", "another", ask, toFilm, confirm, [], { title: "Low Tide", subtitle: "A film" }],
  [
    "a script's status",
    "the same",
    assignAda,
    () => [openStatus(), assign(bobId!), setStatus],
    confirmStatus,
    [":current-status"],
    { assigned: [bobId, adaId] },
  ],
  [
    "a script's status",
    "another",
    assignAda,
    () => [openStatus(), event(":script-status/set-deadline", { date: deadline }), setStatus],
    confirmStatus,
    [":current-status"],
    { assigned: [adaId], deadline },
  ],
  [
    "the table of statuses",
    "another",
    () => [event(":status/edit", done)],
    () => [event(":status/change-color", { ...done, color })],
    () => [event(":status/change-label", { ...done, label })],
    [":info", ":statuses", ":beat", ":done"],
    { label, color },
  ],
])("who has opened %s keeps what a co-writer changes in %s field", async (...row) => {
  const [, , opens, meanwhile, confirms, place, wanted] = row;
  const [own, other] = await open("ada", "bob");
  send(own, ...opens(own));
  send(other, ...meanwhile(other));
  // Bob's change must be saved before Ada confirms, or the row would test two changes racing each
  // other instead of a form that has grown old.
  await other.until(() => !isSaving(other.state));
  send(own, ...confirms(own));
  // Both windows have to reach the merged result, not only the one that confirmed last. An empty
  // `place` means the script itself.
  for (const window of [own, other])
    await expect.poll(() => getIn(window.state, [":scripts", script, ...place])).toMatchObject(wanted);
});

const ofDraft = (...path: Path): Path => [":drafts", draft, ...path];
/** In the account's settings: what is chosen with a line and without one, and what the page does by itself. */
const settings: readonly (readonly [string, () => Path, readonly unknown[], string])[] = [
  ["thin page breaks", () => [":view", ":condensed?"], [true, false], ":analyzer/init-order-path"],
  [
    "unassigned numbers",
    () => [":show-unassigned-scene-numbers?"],
    [true, false],
    ":analyzer/init-order-path",
  ],
  ["a zoom", () => [":view", ":page-zoom"], ["3", "2"], ":layout/recalculate-format"],
  ["shown deletions", () => ofDraft(":live-deletes?"), [true, true], ":drafts/rediff"],
];

describe.each(["held", "was away"])("where the line %s", (line) => {
  /** What one window does, and another one of the same writer shows. */
  async function follow(change: (window: TestWindow) => void, isShown: (state: State) => unknown) {
    // The same writer twice, so both windows belong to one account.
    const [own, other] = await open("ada", "ada");
    // Counted before the change, so that events from opening the window can't pass for its
    // effects.
    const known = other.app.events().length;
    if (line === "was away") other.disconnect();
    change(own);
    // The save ends before the other window reconnects, so that window has to catch up on a change
    // made while it was away.
    await own.until(() => !isSaving(own.state));
    if (line === "was away") other.reconnect();
    await other.until(() => isShown(other.state));
    // A function and not a list: an effect may be dispatched after the state has changed, and each
    // poll must look again.
    return () => other.app.events().slice(known);
  }

  test.each(settings)("another window follows %s", async (_, place, values, effect) => {
    // Ada's account outlives a test, so the second run needs another value than the first one left
    // there; otherwise `isShown` would hold at once. Shown deletions can be true both times,
    // because their path contains the id of a new draft.
    const v = values[line === "held" ? 0 : 1];
    const events = await follow(
      (window) => send(window, event(":settings/set", { p: place(), v })),
      (state) => getIn(state, accountSettingPath(place())) === v,
    );
    await expect.poll(() => events().map(([id]) => id)).toContain(effect);
  });

  test("another window shows a script's new name", () =>
    follow(
      (window) => send(window, ...toLowTide(window)),
      (state) => getIn(state, [":scripts", script, ":title"]) === "Low Tide",
    ));

  // The snapshot is made through Ada's client and not in either window, so the window has to learn
  // of it from the service.
  test("another window lists a new snapshot, and marks changes against it", () =>
    follow(
      () => ada.send(":snapshots/create", { topic: [":drafts", draft], "tracking-base?": true }),
      ({ snapshots, edit }) => {
        // Both must have arrived: the id of the base and the snapshot listed under it. Until then
        // the result is undefined and the wait goes on.
        const baseId = edit?.draft?.["tracking-base-id"];
        return baseId && getIn(snapshots, [":drafts", draft, ":by-id", baseId]);
      },
    ));
});

/** A review by Bob, who has typed a conclusion in a window that shows it. */
async function typingConclusion(typed: string) {
  // Comes before the request, which reads the `draft` that this call sets.
  const [window] = await open("bob");
  const request = { "draft-id": draft, "full?": true, delivery: ":email", email: "bob@example.com" };
  const id = String(thenOf(await ada.mutate(":reviews/create", request))["review-id"]);
  // Also used to come back after `leave`, so it waits until the window's state names the review
  // again.
  const enter = () => {
    send(window, event(":transition", { topic: topic(":reviews", id, draft as DraftId) }));
    return window.until(() => window.state.edit?.["review-id"] === id);
  };
  await enter();
  // Keeps the text as unsent; it doesn't conclude the review.
  const type = (v: string) => send(window, event(":settings/keep-unsent", { p: conclusionText(id), v }));
  type(typed);
  // Goes through Bob's client and not his window, as if he had used another device.
  const conclude = (conclusion: string) => bob.mutate(":reviews/conclude", { "review-id": id, conclusion });
  const concluded = () => window.until(() => lookup(window.state["review-info"], id)?.["resolved-at"]);
  return { window, id, enter, type, conclude, concluded };
}

const SENT = "A strong start. Cut the end.";
const OTHER = "Who is the man?";

// Text is handed back only if the conclusion lacks it. `SENT` with a line break adds nothing but
// white space, and "A strong st" is how `SENT` begins, so neither brings a notice.
test.each<[typed: string, meanwhile: string, handedBack: readonly string[]]>([
  [OTHER, "the window shows the review", [`“${OTHER}”`]],
  [OTHER, "its line is away", [`“${OTHER}”`]],
  [OTHER, "it shows the desk", [`“${OTHER}”`]],
  [`${SENT}\n`, "the window shows the review", []],
  // Typed on elsewhere.
  ["A strong st", "the window shows the review", []],
])("after %j was typed, the review is concluded on another device while %s", async (...row) => {
  const [typed, meanwhile, handedBack] = row;
  const { window, enter, conclude, concluded } = await typingConclusion(typed);
  if (meanwhile === "its line is away") window.disconnect();
  if (meanwhile === "it shows the desk") window.leave();
  await conclude(SENT);
  if (meanwhile === "its line is away") window.reconnect();
  if (meanwhile === "it shows the desk") await enter();
  // Without this wait the rows that expect no notice would pass before the conclusion had even
  // arrived.
  await concluded();
  await expect.poll(() => window.notices).toEqual(handedBack);
  // Once is enough.
  window.leave();
  await enter();
  expect(window.notices).toEqual(handedBack);
});

test("what is typed while a conclusion is on its way comes back", async () => {
  const { window, id, type, concluded } = await typingConclusion(SENT);
  send(window, event(":reviews/conclude", { "review-id": id, conclusion: SENT }));
  // Typed after the event was dispatched, so the conclusion lacks the last words. The notice
  // brings back the whole text, not just what was added.
  type(`${SENT} Or the middle?`);
  await concluded();
  await expect.poll(() => window.notices).toEqual([`“${SENT} Or the middle?”`]);
});

test("who leaves a draft before its answers come types on in another one", async () => {
  const { draft: left } = await newScript(ada);
  // A snapshot as tracking base gives this draft changes to mark, which is the work that will come
  // late.
  ada.send(":snapshots/create", { topic: [":drafts", left], "tracking-base?": true });
  await ada.next(":snapshots/added");
  const [window] = await open("ada");
  // Kept before the spy takes its place; the mock would otherwise call itself.
  const ask = globalThis.fetch;
  let [asked, answer] = [0, () => {}];
  const late = new Promise<void>((resolve) => {
    answer = resolve;
  });
  // Whether an answer is held back is decided when its request starts, so it stays held after the
  // window has moved to the other draft.
  const line = vi.spyOn(globalThis, "fetch").mockImplementation(async (...request) => {
    const isLate = window.isOpen && window.state.topic?.[1] === left;
    if (isLate) asked++;
    const response = await ask(...request);
    if (isLate) await late;
    return response;
  });
  onTestFinished(() => void line.mockRestore());
  window.enter(left);
  // Leaving earlier could mean that no request was under way and nothing came late.
  await window.until(() => asked > 0);
  window.enter(draft);
  await window.settled();
  window.line = "deaf";
  // Inserted after the first paragraph, which is why the end of the test looks at index 1.
  const place = { path: mainOrder, "after-paragraph-id": orderIds(window.state)[0]! };
  const rain = newParagraph(":action", { content: { t: "Rain." } });
  window.write([":insert-paragraphs-after", { ...place, paragraphs: [rain] }]);
  const known = window.app.events().length;
  // Releases the held answers while the window already shows another draft with a new paragraph in
  // it.
  answer();
  // Its changes were to be marked.
  await window.until(() => window.app.events().some(([id], k) => k >= known && id === ":drafts/rediff"));
  expect(window.problems).toEqual([]);
  // The paragraph must also outlast a new connection, when the window catches up with the service.
  window.disconnect();
  window.reconnect();
  await window.settled();
  expect(orderParagraphs(window.state)[1]?.content?.t).toBe("Rain.");
});
