import { isProductionSettingsTab } from "@client/core/records/desk-records";
import type { IconId } from "@client/ui/icons/Icon";
import type { Keyword } from "@model/data";
import { roleAllows } from "@model/sharing/rights";
import type { SettingsContext } from "./context";
import { panelOf } from "./registry";

type Condition = (context: SettingsContext) => boolean;

const always: Condition = () => true;
const isMember: Condition = (at) => !at.isGuest;
const writesScreenplay: Condition = (at) => at.mayWrite && !at.isDocumentFlavour;
const isScript: Condition = (at) => !at.isSchedule;

export const groups = [
  { id: ":account", label: "Account", applies: always },
  { id: ":document", label: "Document", applies: (at) => at.hasScript && !at.isSchedule },
  {
    id: ":elements",
    label: "Elements",
    applies: (at) => at.hasScript && isScript(at) && writesScreenplay(at),
  },
  { id: ":project", label: "Project", applies: (at) => Boolean(at.projectRole) },
  { id: ":production", label: "Production", applies: (at) => !at.isDocumentFlavour && !at.isDesk },
] as const satisfies readonly { id: Keyword; label: string; applies: Condition }[];

type GroupId = (typeof groups)[number]["id"];

const entry = <Tab extends Keyword>(
  group: GroupId,
  tab: Tab,
  label: string,
  icon: IconId,
  applies: Condition = always,
) => ({ group, tab, label, icon, applies });

/** Every tab, in the order of the lists. */
const entries = [
  entry(":account", ":display-preferences", "Writing Preferences", ":phosphor/sliders-horizontal"),
  entry(":account", ":account/profile", "Profile", ":ui/avatar", isMember),
  entry(":account", ":account/notifications", "Notifications", ":things/bell", (at) => !at.isVisitor),
  entry(":account", ":account/security", "Password & Security", ":phosphor/lock-simple", isMember),
  entry(":account", ":account/ai-preferences", "AI", ":phosphor/sparkle", isMember),
  entry(":account", ":account/templates", "Templates", ":settings/templates", isMember),
  entry(
    ":account",
    ":account/zotero",
    "Zotero",
    ":phosphor/books",
    (at) => at.isDocumentFlavour && !at.isGuest,
  ),
  entry(":account", ":account/debug", "Debug Support", ":phosphor/question", (at) => at.isDebugging),

  entry(
    ":document",
    ":document/layout",
    "General Layout",
    ":settings/layout",
    (at) => at.mayWrite && at.isDocumentFlavour,
  ),
  entry(":document", ":info", "Document Info", ":phosphor/info", writesScreenplay),
  entry(":document", ":page", "Page Layout", ":settings/layout", writesScreenplay),
  entry(":document", ":headers-footers", "Headers and Footers", ":settings/headers", writesScreenplay),
  entry(":document", ":notes", "Notes", ":sidebar/note", (at) => at.mayWrite && !at.isGuest),
  entry(":document", ":statuses", "Statuses", ":sidebar/status"),

  entry(":elements", ":kind-format", "Elements", ":phosphor/text-t"),

  entry(":project", ":project/general", "General Settings", ":phosphor/gear-six", (at) => at.isDesk),
  entry(":project", ":statuses/project", "Statuses", ":sidebar/status"),
  entry(":project", ":project/contacts", "Contacts", ":phosphor/users"),
  entry(
    ":project",
    ":project/api-keys",
    "API",
    ":things/key",
    (at) => at.hasApi && roleAllows(at.projectRole, ":api-keys/create"),
  ),

  entry(":production", ":production/scene-numbers", "Scene Numbers", ":ui/hash", isScript),
  entry(":production", ":production/dialog-numbers", "Dialog Numbers", ":phosphor/quotes", isScript),
  entry(":production", ":production/locked-pages", "Locked Pages", ":phosphor/lock-simple", isScript),
  entry(
    ":production",
    ":production/distribution",
    "Distribution",
    ":phosphor/paper-plane-right",
    (at) => isScript(at) && at.hasDistribution,
  ),
  entry(
    ":production",
    ":production/revisions",
    "Revision Order",
    ":phosphor/flag",
    (at) => isScript(at) && at.hasRevisionOrder,
  ),
  entry(
    ":production",
    ":production/breakdown",
    "Breakdown Tags",
    ":phosphor/tag",
    (at) => at.isSchedule || at.hasBreakdownTags,
  ),
  entry(
    ":production",
    ":production/slugline-colors",
    "Slugline Colors",
    ":phosphor/palette",
    (at) => at.isSchedule,
  ),
] as const;

export type Entry = (typeof entries)[number];
export type SettingsTab = Entry["tab"];

const groupApplies = (id: GroupId, context: SettingsContext): boolean =>
  groups.some((group) => group.id === id && group.applies(context));

/** The entries that this writer has here, and whose panel some feature has brought. */
export const availableEntries = (context: SettingsContext): readonly Entry[] =>
  entries.filter(
    ({ group, tab, applies }) =>
      groupApplies(group, context) && applies(context) && panelOf(tab) !== undefined,
  );

const otherNames: ReadonlyMap<Keyword, SettingsTab> = new Map([
  [":production/numbers", ":production/scene-numbers"],
  [":elements-settings", ":kind-format"],
]);

/**
 * The entry to show for a tab or a group. One that isn't available gives way to the first of its group, and
 * then to the first of all.
 */
export function entryFor(context: SettingsContext, requested: Keyword | undefined): Entry | undefined {
  const available = availableEntries(context);
  const tab = (requested && otherNames.get(requested)) ?? requested;
  const group = entries.find((each) => each.tab === tab)?.group ?? tab;
  return (
    available.find((each) => each.tab === tab) ??
    available.find((each) => each.group === group) ??
    available[0]
  );
}

type Resolution =
  | { readonly kind: ":tab"; readonly tab: Keyword }
  | { readonly kind: ":teams" }
  | { readonly kind: ":refused" };

/** What becomes of a request for a tab or a group. */
export function settingsTabFor(context: SettingsContext, requested: Keyword): Resolution {
  if (requested === ":teams") return { kind: ":teams" };
  const tab = otherNames.get(requested) ?? requested;
  const found = entryFor(context, tab);
  if (isProductionSettingsTab(tab) && found?.tab !== tab) return { kind: ":refused" };
  if (found?.group === tab) return { kind: ":tab", tab: found.tab };
  // Any other is kept as it was asked for: its project may still be on its way.
  return tab === ":production" ? { kind: ":refused" } : { kind: ":tab", tab };
}
