// What a writer says about a script, such as its title and its title page.
import type { Effects } from "@client/core/loop/effects";
import { event, handle } from "@client/core/loop/events";
import { mergeUnsent } from "@client/core/records/merged-actions";
import { type Action, action } from "@client/core/records/mutations";
import type { ScriptId } from "@client/core/records/script-records";
import type { State } from "@client/core/state/state";
import { unsentScriptPrefix } from "@client/core/storage/local-storage";
import { listenOnPage } from "@client/core/window/page-listeners";
import { type Dict, dict, entries, equal, getIn, keywordOf, lookup, type Path, setIn } from "@model/data";
import { besideOthers } from "@model/operations/making/typed-text";
import type { PathOperation } from "@model/operations/types";

export type TextFields = {
  readonly [Field in "title" | "subtitle" | "written-by" | "genre" | "logline"]?: string;
};

type TextOrList = string | readonly string[];

/** A value of the script's record by its path there, and for a text or a list what stood there when its writer began. */
export type Change = readonly [path: Path, value: unknown, from?: TextOrList | undefined];

type Update = {
  readonly "script-id": ScriptId;
  readonly fields?: TextFields;
  readonly "info-changes"?: Dict<Path, unknown>;
  /** By the paths in the record. What others have changed since stands beside what is new. */
  readonly "typed-from"?: Dict<Path, TextOrList>;
};

declare module "@client/core/records/mutations" {
  interface Mutations {
    ":scripts/update": (change: Update) => object;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    ":scripts/change": {
      readonly "script-id": ScriptId;
      readonly changes: readonly Change[];
      readonly then?: AppEvent;
    };
  }
}

const leadsTo = (path: Path, start: Path): boolean => equal(path.slice(0, start.length), start);

/** What a change would have begun from without an earlier change of its place; others' words may have come between. */
const fromBefore = ([, value, before]: Change, from: Change[2]): Change[2] =>
  before === undefined || from === undefined ? undefined : besideOthers(value, from, before);

/** The newest value of each place. No place lies inside another one, so the order of sending doesn't matter. */
function withChange(kept: readonly Change[], [path, value, from]: Change): readonly Change[] {
  const around = kept.find(([at]) => at.length < path.length && leadsTo(path, at));
  const earlier = kept.find(([at]) => equal(at, path));
  const begun = earlier ? fromBefore(earlier, from) : from;
  if (!around) return [...kept.filter(([at]) => !leadsTo(at, path)), [path, value, begun]];
  const [at, whole] = around;
  return kept.map((each) => (each === around ? [at, setIn(whole, path.slice(at.length), value)] : each));
}

function updateOf(id: ScriptId, changes: readonly Change[]) {
  const info = changes.filter(([[root]]) => root === ":info").map(([path, value]) => [path.slice(1), value]);
  const fields = changes.filter(([[root]]) => root !== ":info");
  const typed = changes.flatMap(([path, , from]) => (from === undefined ? [] : [[path, from] as const]));
  return action(":scripts/update", {
    "script-id": id,
    ...(fields.length > 0 && {
      // Safe: the paths outside the info are those of text fields.
      fields: Object.fromEntries(
        fields.map(([path, value]) => [String(path[0]).slice(1), value]),
      ) as TextFields,
    }),
    ...(info.length > 0 && { "info-changes": dict(info as [Path, unknown][]) }),
    ...(typed.length > 0 && { "typed-from": dict(typed) }),
  });
}

function changesOf([, update]: Action): readonly Change[] {
  // Safe: only actions that `updateOf` has made come here.
  const { fields = {}, "info-changes": info, "typed-from": typed } = update as Update;
  const changes = [
    ...Object.entries(fields).map(([name, value]) => [[keywordOf(name)], value] as const),
    ...Array.from(entries(info), ([path, value]) => [[":info", ...path], value] as const),
  ];
  return changes.map(([path, value]) => [path, value, lookup(typed, path)]);
}

const scriptOf = ([, update]: Action): ScriptId => (update as Update)["script-id"];

mergeUnsent(":scripts/update", {
  merge: (earlier, later) =>
    updateOf(scriptOf(later), changesOf(later).reduce(withChange, changesOf(earlier))),
  without(kept, done) {
    const newer = changesOf(kept).flatMap(([path, value, from]): readonly Change[] => {
      const sent = changesOf(done).find(([at]) => equal(at, path));
      if (!sent) return [[path, value, from]];
      const isTyped = from !== undefined && sent[2] !== undefined;
      // Safe: what has begun from a text or a list is one.
      const begun = isTyped ? besideOthers(sent[2], from, sent[1] as TextOrList) : undefined;
      return equal(begun ?? sent[1], value) ? [] : [[path, value, begun]];
    });
    return newer.length > 0 ? updateOf(scriptOf(kept), newer) : null;
  },
});

// Earlier versions kept the changes under keys of their own.
listenOnPage((system) => {
  const storage = system[":editor.system/storage"];
  const prefix = `${unsentScriptPrefix}${system[":app-state"].value["current-account"]?.id}/`;
  // Safe: nothing else has written these keys.
  for (const [key, changes] of storage.under(prefix) as readonly (readonly [string, readonly Change[]])[]) {
    system.dispatch(event(":scripts/change", { "script-id": key.slice(prefix.length) as ScriptId, changes }));
    storage.clear(key);
  }
});

/** Also the desk's entry has the text fields. */
function changeOps(state: State, id: ScriptId, [at, value, from]: Change): readonly PathOperation[] {
  return (["scripts", "scripts/stale"] as const)
    .filter((root) => lookup(state[root], id)?.id && (root === "scripts" || at.length === 1))
    .map((root) => {
      const path = [`:${root}`, id, ...at] as const;
      return { p: path, set: besideOthers(from, getIn(state, path), value) };
    });
}

handle(":scripts/change", ({ state, text }, { "script-id": id, changes, then }): Effects => {
  const isKnown = Boolean(lookup(state.scripts, id)?.id);
  const fetch = event(":backend/script-updated", { "script-id": id });
  return {
    "apply-ops": changes.flatMap((change) => changeOps(state, id, change)),
    mutate: [
      {
        action: updateOf(id, changes),
        queue: [":scripts", id],
        "keep-as": [":scripts", id],
        refetch: fetch,
        then: isKnown ? then : event(":dispatch-all", { events: [fetch, ...(then ? [then] : [])] }),
        "error-notice": {
          "notification-id": ":scripts/change-lost",
          "default-message": text("desk/change-failed", "The change could not be saved. Please try again."),
        },
      },
    ],
  };
});
