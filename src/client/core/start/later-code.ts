import { log } from "../errors/log";

declare global {
  interface Window {
    /** For each script that is imported later, by its name: the files that it needs. The build writes it. */
    laterFiles?: Readonly<Record<string, readonly string[]>>;
  }
}

const FIRST_PAUSE = 250;
const LONGEST_PAUSE = 4000;

/** What the page says about missing code. It is no view, since the views may be what is missing. */
function showNotice(id: "load-retrying" | "load-failed", isShown: boolean): void {
  document.getElementById(id)?.toggleAttribute("hidden", !isShown);
}

/** The files that failed and are being asked for again. */
const overdue = new Set<string>();

/** Brings a file into the browser's cache; false when the service no longer has it. */
async function fetchPatiently(file: string): Promise<boolean> {
  for (let pause = FIRST_PAUSE; ; pause = Math.min(pause * 2, LONGEST_PAUSE)) {
    try {
      const response = await fetch(file);
      await response.blob();
      if (response.ok || response.status === 404) {
        overdue.delete(file);
        showNotice("load-retrying", overdue.size > 0);
        return response.ok;
      }
    } catch (error) {
      log.warn("editor.core", "Not loaded yet", file, error);
    }
    overdue.add(file);
    showNotice("load-retrying", true);
    await new Promise((waited) => setTimeout(waited, pause));
  }
}

/**
 * Runs `load`, which imports the named scripts, once their files are here: a browser remembers an import that
 * failed, while a fetch can be repeated. When that can't help, as after a new build, the page asks for a reload
 * and the promise stays open.
 */
export async function loadLater<Code>(names: readonly string[], load: () => Promise<Code>): Promise<Code> {
  const files = new Set(names.flatMap((name) => globalThis.window?.laterFiles?.[name] ?? []));
  // A page that the build didn't write, such as a test's, has neither the list nor the notices.
  if (files.size === 0) return load();
  try {
    const found = await Promise.all([...files].map(fetchPatiently));
    if (found.every(Boolean)) return await load();
  } catch (error) {
    reportError(error);
  }
  showNotice("load-failed", true);
  return new Promise(() => {});
}
