import type { MenuContext } from "@desktop-host/loop/loop-state";
import { openTranslation } from "@desktop-host/start/translation";
import type { AppMenu, AppMenuItem } from "@model/desktop/app-menu";
import type { FlavourId } from "@model/product/build";
import { expect, test } from "vitest";
import { buildMenu, itemAt } from "./build-menu";
import { menus } from "./templates";

const translation = openTranslation();

const build = (context: MenuContext, flavour: FlavourId = "kestranepro", isMac = false): AppMenu =>
  buildMenu(menus, context, { translation, flavour, isMac });

const itemsOf = (menu: AppMenu, label: string): readonly AppMenuItem[] =>
  menu.find((each) => each.label === label)?.items ?? [];

/** Labels, with "(…)" around those that are disabled. */
const labels = (menu: AppMenu, label: string) =>
  itemsOf(menu, label).map((item) =>
    "label" in item ? (item["disabled?"] ? `(${item.label})` : item.label) : "-",
  );

const draft = { topic: ":drafts" } as const;

test.each([
  [":character", ["Make dual dialog"]],
  [":dual", ["Break dual dialog"]],
  [":action", ["(Make dual dialog)"]],
] as const)("the dual dialogue of %s", (kind, expected) => {
  const format = labels(build({ ...draft, "element-kind": kind }), "Format");
  expect(format.filter((label) => label.includes("dual"))).toEqual(expected);
});

test("each flavour has its own items", () => {
  expect(build(draft).map(({ label }) => label)).toContain("Production");
  const documents = build(draft, "plumetta");
  expect(documents.map(({ label }) => label)).not.toContain("Production");
  expect(labels(documents, "Format").slice(0, 2)).toEqual(["Paragraph type", "-"]);
});

test("macOS has the application's menu, and its own keys", () => {
  const redo = (isMac: boolean) =>
    itemsOf(build({}, "plumetta", isMac), "Edit").find((item) => "label" in item && item.label === "Redo");
  expect(redo(true)).toMatchObject({ accelerator: "Cmd+Shift+Z" });
  expect(redo(false)).toMatchObject({ accelerator: "Ctrl+Y" });
  expect(labels(build({}, "plumetta", true), "Help")).not.toContain("About");
  expect(labels(build({}), "Help").slice(-3)).toEqual(["-", "Check for updates", "About"]);
});

test("the desk has nothing to undo or to paste into", () => {
  expect(labels(build({ topic: ":desk" }), "Edit")).toEqual([
    ...["(Undo)", "(Redo)", "-", "Cut", "Copy", "(Paste)", "Select all"],
  ]);
});

test("a visitor has no scripts to open", () => {
  expect(labels(build({ topic: ":login" }), "File").slice(0, 3)).toEqual([
    ...["(Open...)", "(New document...)", "(Import...)"],
  ]);
});

test("an item of the host is found by its path, whatever else the menu shows", () => {
  const copy = itemsOf(build({ topic: ":desk" }), "Edit").find(
    (item) => "label" in item && item.label === "Copy",
  );
  expect(itemAt(menus, (copy as { readonly path: readonly number[] }).path)?.role).toBe("copy");
  expect(itemAt(menus, [99, "x"])).toBeUndefined();
});
