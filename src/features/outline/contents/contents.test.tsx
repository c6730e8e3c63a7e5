// @vitest-environment happy-dom
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { type App, AppContext } from "@client/core/views/view";
import { dict } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { expect, test } from "vitest";
import "../../../features";
import { Contents } from "./Contents";
import { ContentsRow } from "./ContentsRow";

test("a script whose scenes are hidden isn't called one without scenes", () => {
  // Scenes are hidden by the account in each case, so the listed rows can't tell a script with
  // scenes from one without; the order from the analysis has to. Items and order come from the
  // same ids, and the document matters for finding the unused line.
  const shown = (sceneIds: readonly string[], document?: object) => {
    const items = dict(sceneIds.map((id) => [id, { id, kind: ":scene" }] as const));
    const edit = { analysis: { "nav-items": items, "nav-items-order": sceneIds } };
    const account = { settings: { "sidebar-nav": { "hide-scenes?": true } } };
    const { dispatch, subscribe } = testSystem({
      state: { document, edit, "current-account": account } as unknown as State,
    });
    const app = { dispatch, subscribe, text: (_, english) => english } as Partial<App> as App;
    const element = window.document.createElement("div");
    const root = createRoot(element);
    // A plain root.render only schedules the work; flushSync has it committed before the text is
    // read.
    flushSync(() =>
      root.render(
        <AppContext value={app}>
          <Contents />
        </AppContext>,
      ),
    );
    // Read before unmounting, which empties the element.
    const text = element.textContent;
    root.unmount();
    return text;
  };
  expect(shown([])).toContain("No scenes");
  expect(shown(["A"])).not.toContain("No scenes");
  const blank = (t: string) => ({
    paragraphs: dict([["A", { id: "A", kind: ":scene", content: { t } }]]),
    "paragraph-order": ["A"],
  });
  // A sole blank scene is the unused line and is taken out of the order, so this script counts as
  // one without scenes; a single letter brings the scene back.
  expect(shown(["A"], blank(""))).toContain("No scenes");
  expect(shown(["A"], blank("I"))).not.toContain("No scenes");
});

/**
 * An empty place is a beat of the script in a wide window, for somebody who may edit; lastSent
 * takes a missing flag as false.
 */
type Place = {
  readonly isInInbox?: boolean;
  readonly isSeason?: boolean;
  readonly isNarrow?: boolean;
  readonly isReader?: boolean;
  readonly app?: string;
};

test.each<[string, Place, string]>([
  ["a beat of the script leads to its text", {}, ":outline/jump-to-beat-in-script"],
  ["a beat of the inbox leads nowhere", { isInInbox: true }, ":nav-outline/stop-editing-beat"],
  ["a beat of the inbox opens on a phone", { isInInbox: true, isNarrow: true }, ":nav-outline/select-item"],
  [
    "a beat of a season outline opens on a phone",
    { isSeason: true, isNarrow: true },
    ":nav-outline/select-item",
  ],
])("a click: %s", (_, place, expected) => {
  expect(lastSent(place, (row) => row.querySelector<HTMLElement>("[role=link]")!.click())).toBe(expected);
});

// A second click of the same kind would do nothing there.
test.each(["kestranepro", "plumetta"])("a double click opens a beat of the inbox: %s", (app) => {
  // React listens at the root and not at the link itself, so an event made by hand must bubble to
  // reach the handler.
  const twice = new MouseEvent("dblclick", { bubbles: true });
  const press = (row: HTMLElement) => row.querySelector("[role=link]")!.dispatchEvent(twice);
  expect(lastSent({ isInInbox: true, app }, press)).toBe(":nav-outline/select-item");
  // The arrow is found by its label; text returns its English argument here, so the label is the
  // English one.
  const arrow = (row: HTMLElement) => row.querySelector<HTMLElement>("[aria-label='Edit beat']")!.click();
  expect(lastSent({ isInInbox: true, app }, arrow)).toBe(":nav-outline/select-item");
  // Whoever may not edit it can still read it there.
  const readersArrow = (row: HTMLElement) =>
    row.querySelector<HTMLElement>("[aria-label='Open card']")!.click();
  expect(lastSent({ isInInbox: true, isReader: true, app }, readersArrow)).toBe(":nav-outline/select-item");
});

/** The last event that this gesture on a beat's row sends. */
function lastSent(place: Place, gesture: (row: HTMLElement) => void): unknown {
  const { isInInbox = false, isSeason = false, isNarrow = false, isReader = false, app: flavour } = place;
  const document = { paragraphs: dict([["b", { id: "b", kind: ":outline/beat", title: { t: "Storm" } }]]) };
  const environment = { app: flavour, window: { "narrow?": isNarrow } };
  const edit = { "bible?": isSeason, "readonly?": isReader, draft: { id: "d" } };
  const state = { topic: [":drafts", "d"], document, edit, "env-info": environment };
  const { subscribe } = testSystem({ state: state as unknown as State });
  const dispatched: unknown[] = [];
  // Events are only noted by their id and not handled, so the state stays as it was mounted and no
  // handler can send further ones.
  const dispatch: App["dispatch"] = ([id]) => void dispatched.push(id);
  const app = { dispatch, subscribe, text: (_, english) => english } as Partial<App> as App;
  const element = window.document.createElement("div");
  const root = createRoot(element);
  flushSync(() =>
    root.render(
      <AppContext value={app}>
        <ContentsRow id={"b" as ParagraphId} isInInbox={isInInbox} />
      </AppContext>,
    ),
  );
  // The gesture gets the container around the row, and therefore looks for its target with a
  // selector.
  gesture(element);
  root.unmount();
  // One gesture may send several events, and just the last counts; undefined means that none was
  // sent.
  return dispatched.at(-1);
}
