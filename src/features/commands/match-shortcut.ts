import type { State } from "@client/core/state/state";
import type { KeyDescriptor } from "@client/core/window/pressed-key";
import type { KeyPlace } from "@client/richtext/keys/key-listeners";
import { lookup } from "@model/data";
import { applicableEntries, contextsNamedBy } from "./applicable-commands";
import type { CommandEntry } from "./command-entry";
import { allEntries } from "./command-groups";
import { type CommandContext, isActive } from "./contexts";
import { shortcutChord } from "./shortcut-table";

function entriesFor(state: State, pressed: KeyDescriptor): readonly CommandEntry[] {
  const places = lookup(state["env-info"]?.["shortcuts-table"], shortcutChord(pressed.key, pressed)) ?? [];
  return places.flatMap((place) => allEntries[place] ?? []);
}

const isPlain = (pressed: KeyDescriptor): boolean =>
  !pressed["meta?"] && !pressed["ctrl?"] && !pressed["alt?"];

const dialogContexts: readonly CommandContext[] = [":palette", ":support", ":export-open", ":workplace"];

function firesFrom(state: State, entry: CommandEntry, pressed: KeyDescriptor, place: KeyPlace): boolean {
  const named = contextsNamedBy(entry);
  if (entry["on-body?"] && !pressed["body-target?"]) return false;
  if (isActive(state, ":palette") && !named.includes(":palette")) return false;
  // An undo behind a dialog would take back words unseen.
  const isForDialog = (context: CommandContext) =>
    dialogContexts.includes(context) && isActive(state, context);
  if (place["in-dialog?"] && !named.some(isForDialog)) return false;
  // Tab and the arrows walk through the hits, but not for somebody who writes beside the open search.
  if (place["in-text?"] && isPlain(pressed) && pressed.key !== "Escape" && named.includes(":searching"))
    return false;
  // On a control it leads to the next one.
  const isOnControl = !place["in-input?"] && !place["in-text?"] && !pressed["body-target?"];
  if (pressed.key === "Tab" && isOnControl) return false;
  if (pressed.key === "Enter" && isPlain(pressed) && place["on-button?"]) {
    const takesChoices = named.includes(":export-open") || named.includes(":changes-menu");
    if (!(takesChoices && place["on-choice?"])) return false;
  }
  const { "from-inputs": from = [], "only-from-inputs": only } = entry;
  if (!place["in-input?"]) return !only;
  if (place["is-stored?"] && entry["from-stored?"]) return true;
  return from === ":all" || [...from, ...(only ?? [])].some((id) => id === place["input-id"]);
}

/** The entry that a key runs at the moment. */
export function matchShortcut(
  state: State,
  pressed: KeyDescriptor,
  place: KeyPlace,
): CommandEntry | undefined {
  // What is typed into text is text, whatever panel is open beside it, and means no command in an open list.
  if ((place["in-text?"] || place["in-list?"]) && pressed.key.length === 1 && isPlain(pressed))
    return undefined;
  const entries = applicableEntries(state, entriesFor(state, pressed));
  return entries.find((entry) => firesFrom(state, entry, pressed, place));
}
