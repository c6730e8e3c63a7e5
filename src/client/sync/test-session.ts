import { randomUUID } from "node:crypto";
import { event } from "@client/core/loop/events";
import { has, print, setIn } from "@model/data";
import type { Document } from "@model/document/paragraph";
import { documentDifference } from "@model/operations/applying/rebuild-document";
import { randomOf } from "@model/operations/random";
import { checkOrders, shownLetters } from "@model/operations/simulation/ledger";
import { isDeletion, newSource, randomStep } from "@model/operations/simulation/random-edits";
import type { DocumentOperation } from "@model/operations/types";
import { newScript, type TestClient } from "@service/test-client";
import { expect } from "vitest";
import { storedDraft, TestBrowser, TestWindow } from "./test-window";

export type Session = {
  readonly seed: number;
  readonly turns: number;
  /** Without deleting and undoing, every letter that was typed must be there in the end. */
  readonly deletes?: boolean;
  readonly isWanted?: (operation: DocumentOperation) => boolean;
  /** The windows are tabs of one browser, whose disk gets stuck or full for some of them. */
  readonly inTabs?: boolean;
  /** Happens twice in the middle of the writing. */
  readonly disaster?: () => Promise<void>;
};

/** Of two such edits at once only one can stand. */
const setsWholeText = ([kind, params]: DocumentOperation): boolean =>
  kind === ":set-fields" && has(params.to, ":content");

/** Each window sets this one flag for itself. */
const comparable = (document: Document): Document => setIn(document, [":format", ":short-breaks?"], false);

const pause = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds));

/**
 * Three writers edit one draft at random while lines fail and windows close. Fails unless all end with the
 * service's document; gives what the windows reported on the way.
 */
export async function writeTogether(client: TestClient, session: Session): Promise<readonly unknown[]> {
  const {
    seed,
    turns,
    deletes,
    inTabs,
    disaster,
    isWanted = (operation) => (deletes ? !setsWholeText(operation) : !isDeletion(operation)),
  } = session;
  const random = randomOf(seed);
  const source = { ...newSource(), newId: randomUUID };
  const { draft, script } = await newScript(client);
  const first = await TestBrowser.of(client);
  if (inTabs) {
    const delays = randomOf(seed + 1);
    // What loses words while windows wait for each other must not need a busy machine to show.
    const delay = () => (delays.once(3) ? delays.below(10) : 0);
    Object.assign(first, { patience: 300, delay });
  }
  const browsers = await Promise.all([1, 2, 3].map(() => (inTabs ? first : TestBrowser.of(client))));
  const windows = await Promise.all(browsers.map((browser) => browser.open(draft)));
  const all: TestWindow[] = [...windows];
  const typed = new Set<string>();
  /** By somebody who had them on the screen. */
  const deleted = new Set<string>();
  const disasters: Promise<void>[] = [];

  const edit = (window: TestWindow) => {
    if (!window.isOpen || window.state.edit?.["forking?"]) return;
    const before = { document: window.state.document! };
    if (deletes && random.once(6)) window.app.dispatch(event(random.once(3) ? ":redo" : ":undo"));
    else window.write(...randomStep(random, before, source, isWanted));
    const letters = shownLetters({ document: window.state.document! });
    for (const letter of letters) typed.add(letter);
    for (const letter of shownLetters(before)) if (!letters.includes(letter)) deleted.add(letter);
  };

  const isSettledInDraft = (window: TestWindow) => {
    // Another tab may have sent it there, also late.
    if (window.state.topic?.[0] === ":desk") window.enter(draft);
    return window.isSettled;
  };

  try {
    for (let turn = 1; turn <= turns; turn++) {
      const at = random.below(3);
      const window = windows[at]!;
      const choice = random.below(100);
      // Only one tab writes on offline.
      if (window.state.topic?.[0] === ":desk" && random.once(4)) window.enter(draft);
      if (inTabs && random.once(12)) first.disk.state = random.pick(["stuck", "full", "sound", "sound"]);
      if (disaster && turn % Math.ceil(turns / 3) === 0 && turn < turns)
        disasters.push(Promise.all(disasters).then(disaster));
      if (choice < 58) edit(window);
      else if (choice < 82) await pause(random.below(6));
      else if (choice < 85) window.line = random.pick(["deaf", "dead"] as const);
      else if (choice < 88) window.disconnect();
      else if (choice < 95) window.reconnect();
      else if (choice < 96) window.enter(draft);
      else if (choice < 97) window.app.dispatch(event(":sync/store-if-slow", { since: new Date() }));
      else if (window.isOpen) {
        // In the middle of a word; a power cut only once the word is on disk.
        edit(window);
        if (
          random.once(2) &&
          window.state.edit?.wip?.["persisted?"] &&
          !window.app.system[":channel"].isOpen()
        ) {
          first.disk.state = "sound";
          await window.until(() => !window.app.system[":editor.system/persist-buffer"].isBusy());
          const { "persisted?": isStored, "outdated?": isOutdated } = window.state.edit.wip ?? {};
          if (isStored && !isOutdated) window.crash();
          else window.close();
        } else window.close();
        await Promise.all(disasters);
        if (inTabs) {
          // Another tab may send it to the desk at once.
          windows[at] = new TestWindow(first, false);
          windows[at].enter(draft);
        } else windows[at] = await browsers[at]!.open(draft);
        all.push(windows[at]);
      }
    }
    await Promise.all(disasters);
    first.disk.state = "sound";
    for (const window of windows) window.reconnect();
    for (const window of windows) {
      await window.until(() => isSettledInDraft(window));
      // Edits that fit nowhere have taken their window to a copy of the draft.
      await window.settled();
      if (window.state.topic?.[1] !== draft) window.enter(draft);
      const [then, stored] = [event(":no-op", "all sent"), event(":no-op", "stored")];
      window.app.dispatch(event(":when-all-sent", { then, "on-stored-work": stored }));
      await window.until(() => window.app.events().some((seen) => seen[1] === "all sent"));
    }
    const { document, "change-id": head } = await storedDraft(client, draft);
    for (const window of windows) {
      await window.until(() => isSettledInDraft(window) && window.state.outbox?.["base-id"] === head);
      expect(documentDifference(comparable(window.state.document!), comparable(document))).toBeNull();
    }
    checkOrders({ document });
    let letters = shownLetters({ document });
    const ids = (await client.ask([":scripts", script]))["draft-ids"] as readonly string[];
    // Edits that fit nowhere would have become a copy. So do those of a tab that hung, or had no room on the disk, when
    // another one took its lock.
    if (!inTabs) expect(ids).toEqual([draft]);
    for (const id of ids.filter((other) => other !== draft)) {
      const copied = shownLetters({ document: (await storedDraft(client, id)).document });
      letters += [...copied].filter((letter) => !letters.includes(letter)).join("");
    }
    if (!deletes) expect([...letters].sort().join("")).toBe([...typed].sort().join(""));
    expect([...typed].filter((letter) => !letters.includes(letter) && !deleted.has(letter))).toEqual([]);
    return all.flatMap((window) => window.problems);
  } catch (error) {
    const problems = all.flatMap((window) => window.problems);
    const states = windows.map(({ state: { topic, edit } }) => print([topic, edit?.loading, edit?.wip]));
    throw new Error([`Seed ${seed} failed: ${error}`, ...problems, ...states].join("\n"), { cause: error });
  } finally {
    for (const window of all) window.crash();
  }
}
