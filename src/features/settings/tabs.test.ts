import type { Keyword } from "@model/data";
import { expect, test } from "vitest";
import type { SettingsContext } from "./context";
import { placeSettingsTab } from "./registry";
import { availableEntries, entryFor, type SettingsTab, settingsTabFor } from "./tabs";

const placed =
  "display-preferences account/profile account/notifications account/security document/layout info page statuses kind-format project/general statuses/project project/api-keys production/scene-numbers production/locked-pages production/breakdown";
for (const name of placed.split(" ")) placeSettingsTab(`:${name}` as SettingsTab, () => null);

const writer: SettingsContext = {
  isDesk: false,
  isVisitor: false,
  isGuest: false,
  isDocumentFlavour: false,
  isSchedule: false,
  isDebugging: false,
  hasScript: true,
  mayWrite: true,
  projectRole: "owner",
  hasApi: true,
  hasDistribution: true,
  hasRevisionOrder: true,
  hasBreakdownTags: false,
};
const guestReader = { isGuest: true, mayWrite: false, projectRole: undefined, isDocumentFlavour: true };
const desk = { isDesk: true, hasScript: false, mayWrite: false };
const schedule = { isSchedule: true, projectRole: "author" };
const account = "display-preferences account/profile account/notifications account/security";

test.each<[string, Partial<SettingsContext>, string]>([
  [
    "in a project's screenplay",
    {},
    `${account} info page statuses kind-format statuses/project project/api-keys production/scene-numbers production/locked-pages`,
  ],
  [
    "in a document",
    { isDocumentFlavour: true, projectRole: undefined },
    `${account} document/layout statuses`,
  ],
  ["on the desk", desk, `${account} project/general statuses/project project/api-keys`],
  ["of a guest who reads", guestReader, "display-preferences account/notifications statuses"],
  ["in a schedule", schedule, `${account} statuses/project production/breakdown`],
])("the entries %s", (_, context, tabs) => {
  expect(
    availableEntries({ ...writer, ...context })
      .map(({ tab }) => tab.slice(1))
      .join(" "),
  ).toBe(tabs);
});

test.each<[Keyword, Partial<SettingsContext>, string]>([
  [":document", {}, ":info"],
  [":document", { mayWrite: false }, ":statuses"],
  [":elements-settings", {}, ":kind-format"],
  [":project", desk, ":project/general"],
  [":production", {}, ":production/scene-numbers"],
  [":production/numbers", {}, ":production/scene-numbers"],
  [":production/locked-pages", schedule, ":refused"],
  [":production", desk, ":refused"],
  [":teams", {}, ":teams"],
  [":account/security", guestReader, ":display-preferences"],
  [":page", { mayWrite: false }, ":statuses"],
  [":no-such-tab", {}, ":display-preferences"],
])("a request for %s with %o leads to %s", (requested, changes, outcome) => {
  const context = { ...writer, ...changes };
  const resolved = settingsTabFor(context, requested);
  expect(resolved.kind === ":tab" ? entryFor(context, resolved.tab)?.tab : resolved.kind).toBe(outcome);
});
