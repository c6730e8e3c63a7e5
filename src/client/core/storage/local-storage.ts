import { type Dict, decode, dict, encode, entries, has, type Path, remove, setIn } from "@model/data";
import { log } from "../errors/log";
import { component, kept } from "../loop/components";
import { effect } from "../loop/effects";
import { applyToState } from "../state/app-state";
import { setAt } from "../state/set-at";

/** What both stores of a page offer. */
type KeyValueStore = Pick<Storage, "length" | "key" | "getItem" | "setItem" | "removeItem" | "clear">;

type StorageBackend = ":local" | ":tab";

export interface LocalStorage {
  /** Everything that was stored when the page started, by key, except for the last copy. */
  readonly startData: Dict<string, unknown>;
  /** Tokens of guest drafts at the start; all tabs share them, whatever the backend. */
  readonly guestTokens: unknown;
  keys(): readonly string[];
  read(key: string): unknown;
  /** The same, or null for what can't be read. */
  readOrNull(key: string): unknown;
  /** What is kept now under keys that begin so. */
  under(prefix: string): readonly (readonly [key: string, value: unknown])[];
  /** Throws when the store is full. */
  write(key: string, value: unknown): void;
  clear(key: string): void;
  /** Empties the backend except for what must survive a logout. */
  clearAll(): void;
  readLocal(key: string): unknown;
  writeLocal(key: string, value: unknown): void;
  clearLocal(key: string): void;
  backend(): StorageBackend;
  /** Chooses where this tab keeps things from now on, also after a reload. */
  use(backend: StorageBackend): void;
}

declare module "../loop/components" {
  interface Components {
    readonly ":editor.system/storage": LocalStorage;
  }
}

type StorageItems = { readonly items: Dict<string, unknown> };

declare module "../loop/effects" {
  interface Effects {
    /** Items to keep in the tab's backend; null removes a key. */
    readonly storage?: StorageItems;
    /** The same, always in the store that all tabs share. */
    readonly "local-storage"?: StorageItems;
    /** Changes one value inside an item. Other tabs may have changed the rest since this one has read it. */
    readonly "storage/set-in"?: { readonly key: string; readonly p: Path; readonly v: unknown };
    /** Takes an item into the state as it is now. */
    readonly "storage/show"?: string;
    readonly "storage/use"?: StorageBackend;
    /** Forgets what the account left, as a logout does. */
    readonly "storage/clear-all"?: true;
  }
}

/** Begins the keys of comments that the service hasn't got. They name their account and wait for its next login. */
export const unsentCommentPrefix = "unsent-comment/";
/** The same for comments that are still being written. */
export const unfinishedCommentPrefix = "unfinished-comment/";
/** The same for the layouts of call sheets. */
export const unsentLayoutPrefix = "unsent-layout/";
/** The same for what earlier versions kept of a script's title and title page. */
export const unsentScriptPrefix = "unsent-script/";
/** The same for names and other texts of records. */
export const unsentActionPrefix = "unsent-action/";

/** The same for edits that a closing page couldn't write into the browser database. */
export const leftWorkPrefix = "left-work ";

/** The one key of what was typed into forms and not sent, by account. */
export const UNSENT_TEXTS = "unsent-texts";

/** The last copy, which may be a whole script. Unsent work takes its room when there is no other. */
export const COPIED = "copied";

/** The same as the first for settings, but a logout forgets them. */
export const unsavedSettingPrefix = "unsaved-setting/";

const unsentPrefixes = [
  unsentCommentPrefix,
  unfinishedCommentPrefix,
  unsentLayoutPrefix,
  unsentScriptPrefix,
  unsentActionPrefix,
  UNSENT_TEXTS,
  leftWorkPrefix,
];
const isUnsentWork = (key: string): boolean => unsentPrefixes.some((prefix) => key.startsWith(prefix));

/** Keeps the token of a login that ended here while the service couldn't be told. */
export const OPEN_SESSION = "open-session";

const TAB_FLAG = "use-session-storage";

/** A store for the life of the page, where the browser refuses the real one. */
export function memoryStore(): KeyValueStore {
  const items = new Map<string, string>();
  return {
    get length() {
      return items.size;
    },
    key: (index) => [...items.keys()][index] ?? null,
    getItem: (key) => items.get(key) ?? null,
    setItem: (key, value) => void items.set(key, value),
    removeItem: (key) => void items.delete(key),
    clear: () => items.clear(),
  };
}

const decoded = (store: KeyValueStore, key: string): unknown => {
  const text = store.getItem(key);
  return text === null ? null : decode(text);
};

const decodedOrNull = (store: KeyValueStore, key: string): unknown => {
  try {
    return decoded(store, key);
  } catch (error) {
    log.warn("editor.system.storage", key, error);
    return null;
  }
};

function readAll(keys: readonly string[], read: (key: string) => unknown): Dict<string, unknown> {
  const items = keys.flatMap((key, index) => {
    try {
      return [[key, read(key)] as const];
    } catch {
      // Other scripts keep plain texts here. Neither the text nor what was read before is logged: both may
      // hold tokens.
      log.warn("editor.system.storage", ":editor.system.storage/load-data-err", index);
      return [];
    }
  });
  return dict(items);
}

const keysIn = (store: KeyValueStore): readonly string[] =>
  Array.from({ length: store.length }, (_, index) => store.key(index) ?? "");

export function openLocalStorage(local: KeyValueStore, tab: KeyValueStore): LocalStorage {
  let current: StorageBackend = ":local";
  try {
    if (tab.getItem(TAB_FLAG) !== null) current = ":tab";
    // Earlier versions kept unsent work in the tab. What has no room yet waits there for the next start.
    for (const key of keysIn(tab).filter(isUnsentWork)) {
      if (local.getItem(key) !== null) continue;
      local.setItem(key, tab.getItem(key) ?? "");
      tab.removeItem(key);
    }
  } catch (error) {
    log.warn("editor.system.storage", error);
  }
  const store = () => (current === ":tab" ? tab : local);
  // What an account hasn't sent outlasts its login, also one that ends with its tab.
  const placeOf = (key: string) => (isUnsentWork(key) ? local : store());
  const keys = () => {
    if (current === ":local") return keysIn(local);
    return [...keysIn(tab).filter((key) => !isUnsentWork(key)), ...keysIn(local).filter(isUnsentWork)];
  };
  const read = (key: string) => decoded(placeOf(key), key);
  return {
    startData: readAll(
      keys().filter((key) => key !== COPIED),
      read,
    ),
    guestTokens: decodedOrNull(local, "guest-tokens"),
    keys,
    read,
    readOrNull: (key) => decodedOrNull(placeOf(key), key),
    under: (prefix) =>
      keys().flatMap((key) => {
        const value = key.startsWith(prefix) ? read(key) : null;
        return value === null ? [] : [[key, value] as const];
      }),
    write(key, value) {
      const text = encode(value);
      try {
        placeOf(key).setItem(key, text);
      } catch (error) {
        if (!isUnsentWork(key)) throw error;
        local.removeItem(COPIED);
        local.setItem(key, text);
      }
    },
    clear: (key) => placeOf(key).removeItem(key),
    clearAll() {
      const hasLoggedIn = decodedOrNull(store(), "has-logged-in");
      // These are never removed and written again: another tab that logs out too would find them gone.
      const lasting = current === ":local" ? ["guest-tokens", "guest-account-tokens", OPEN_SESSION] : [];
      for (const key of keys()) if (!lasting.includes(key) && !isUnsentWork(key)) store().removeItem(key);
      store().setItem("has-logged-in", encode(hasLoggedIn));
    },
    readLocal: (key) => decodedOrNull(local, key),
    writeLocal: (key, value) => local.setItem(key, encode(value)),
    clearLocal: (key) => local.removeItem(key),
    backend: () => current,
    use(backend) {
      // A login that is meant to last leaves nothing of a shorter one behind.
      if (backend === ":local" && current === ":tab") tab.clear();
      current = backend;
      if (backend === ":tab") tab.setItem(TAB_FLAG, encode(true));
    },
  };
}

/** The window's store, or one in memory where the browser forbids it (the mere access throws then). */
const storeOf = (find: () => KeyValueStore): KeyValueStore => {
  try {
    return find() ?? memoryStore();
  } catch (error) {
    log.warn("editor.system.storage", error);
    return memoryStore();
  }
};

component(":editor.system/storage", {
  start: (_, { window }) =>
    openLocalStorage(
      storeOf(() => window.localStorage),
      storeOf(() => window.sessionStorage),
    ),
  resume: kept,
});

/** Writes each item by itself. A full store must not end the writer's session, so it is reported instead. */
function writeItems(
  { items }: StorageItems,
  write: (key: string, value: unknown) => void,
  clear: (key: string) => void,
): void {
  for (const [key, value] of entries(items)) {
    try {
      if (value === null) clear(key);
      else write(key, value);
    } catch (error) {
      log.warn("editor.system.storage", "not stored", key, error);
    }
  }
}

effect("storage", ({ items }, system) => {
  const storage = system[":editor.system/storage"];
  const token = system[":app-state"].value["auth-token"] ?? null;
  // Another tab may have signed in somebody else since, or the store was emptied. The next page would then take itself
  // for an account without having its login.
  const isOwnLogin =
    !has(items, "current-account") || has(items, "auth-token") || storage.readOrNull("auth-token") === token;
  const own = isOwnLogin ? items : remove(items, "current-account");
  writeItems({ items: own }, storage.write, storage.clear);
});
effect("local-storage", (value, system) => {
  const storage = system[":editor.system/storage"];
  writeItems(value, storage.writeLocal, storage.clearLocal);
});
effect("storage/set-in", ({ key, p, v }, system) => {
  const storage = system[":editor.system/storage"];
  const items = dict([[key, setIn(storage.readOrNull(key) ?? {}, p, v)]]);
  writeItems({ items }, storage.write, storage.clear);
});
effect("storage/show", (key, system) => {
  const value = system[":editor.system/storage"].readOrNull(key);
  applyToState(system, [setAt([":env-info", ":storage", key], value)]);
});
effect("storage/use", (backend, system) => {
  system[":editor.system/storage"].use(backend);
  applyToState(system, [setAt([":env-info", ":storage", TAB_FLAG], backend === ":tab")]);
});
effect("storage/clear-all", (_, system) => system[":editor.system/storage"].clearAll());
