import type { HandlerContext } from "@client/core/loop/events";
import { isFeatureEnabled } from "@client/core/state/feature-flags";
import type { EnvInfo, State } from "@client/core/state/state";
import { flavourId } from "@model/product/build";
import { type CommandEntry, type CommandGroup, eventsOf } from "./command-entry";
import { commandGroups } from "./command-groups";
import { type CommandContext, isActive, specificity } from "./contexts";

type Context = Pick<HandlerContext, "state" | "text">;

export const contextsNamedBy = (entry: CommandEntry): readonly CommandContext[] => [
  ...(entry.contexts ?? []),
  ...(entry["required-contexts"] ?? []),
];

/** Whether this flavour, on this platform, has the entry at all. */
export function existsIn(environment: EnvInfo | undefined, entry: CommandEntry): boolean {
  const { app = flavourId, platform, "desktop?": isDesktop } = environment ?? {};
  const isThisApp = (id: string) => id === app;
  return (
    !entry[isDesktop ? "web-only?" : "desktop?"] &&
    (entry.platforms?.some((each) => each === platform) ?? true) &&
    !entry["excluded-apps"]?.some(isThisApp) &&
    (entry.apps?.some(isThisApp) ?? true)
  );
}

/** An entry that has nothing to do at present leaves its key to the browser, and isn't offered. */
const canRun = (state: State, entry: CommandEntry): boolean =>
  (!entry.event && !entry.events) || eventsOf(state, entry).length > 0;

function applies(state: State, entry: CommandEntry): boolean {
  const holds = (context: CommandContext) => isActive(state, context);
  const { contexts, "feature-flag": flag, "match-fn": matches } = entry;
  return (
    !entry["excluded-contexts"]?.some(holds) &&
    (!contexts?.length || contexts.some(holds)) &&
    (entry["required-contexts"]?.every(holds) ?? true) &&
    (!matches || Boolean(matches(state))) &&
    (!flag || isFeatureEnabled(state, flag)) &&
    existsIn(state["env-info"], entry) &&
    canRun(state, entry)
  );
}

const priority = (entry: CommandEntry): number => specificity(contextsNamedBy(entry));

/** The most particular first; equals keep their order. */
export const applicableEntries = (state: State, entries: readonly CommandEntry[]): readonly CommandEntry[] =>
  entries.filter((entry) => applies(state, entry)).sort((a, b) => priority(b) - priority(a));

/** The same, ready to be shown. */
export const applicableCommands = (
  { state, text }: Context,
  entries: readonly CommandEntry[],
): readonly CommandEntry[] =>
  applicableEntries(state, entries).map((entry) => ({
    ...entry,
    ...(entry.descs && { descs: entry.descs.map((english) => text(`commands/${english}`, english)) }),
    ...(entry["dim-in-contexts"]?.some((context) => isActive(state, context)) && { "dimmed?": true }),
  }));

/** What the panel of keyboard shortcuts lists. */
export const shortcutList = (context: Context): readonly CommandGroup[] =>
  commandGroups
    .map(({ name, entries }) => ({
      name,
      entries: applicableCommands(context, entries).filter((entry) => !entry["hide?"]),
    }))
    .filter(({ entries }) => entries.length > 0);
