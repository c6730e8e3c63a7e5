// The thread that checks for all windows: opening a dictionary or finding suggestions may take half a second.
import { readdir, readFile } from "node:fs/promises";
import { join } from "node:path";
import { parentPort, workerData } from "node:worker_threads";
import { replaceFileSlowly } from "@desktop-host/files/replace-file";
import { packagedFile } from "@engines/spelling/packaged-files";
import { type FileStore, Spellchecker } from "@engines/spelling/spellchecker";
import type { CheckerAnswer, CheckerRequest } from "@model/spelling/messages";

/** Of whoever starts this thread. */
export type Surroundings = {
  readonly folder: string;
  /** Has the languages that no package brings. */
  readonly repository: string;
};

export type Question = {
  readonly from: number;
  readonly request: CheckerRequest;
  /** The windows that are open. */
  readonly windows: readonly number[];
};
/** `to` is the window that asked, or nothing for what concerns them all. */
export type Answer = { readonly to: number | undefined; readonly answer: CheckerAnswer };

const forAll: ReadonlySet<string> = new Set([
  ":spellcheck/dicts",
  ":spellcheck/add-dict-success",
  ":spellcheck/add-dict-error",
  ":spellcheck/learned",
]);

const folderStore = (folder: string): FileStore => ({
  names: () => readdir(folder),
  read: async (name) => readFile(join(folder, name)).catch(() => undefined),
  async write(files) {
    for (const [name, content] of files)
      await replaceFileSlowly(join(folder, name), (file) => file.writeFile(content), 0o600);
  },
});

const fetchFrom = (repository: string) => async (path: string) => {
  const packaged = packagedFile(path);
  if (packaged) return readFile(packaged);
  const response = await fetch(repository + path);
  if (!response.ok) throw new Error(`${response.status} for ${path}`);
  return new Uint8Array(await response.arrayBuffer());
};

if (parentPort) {
  const port = parentPort;
  // Safe: only the host starts this thread.
  const { folder, repository } = workerData as Surroundings;
  let asker: number | undefined;
  /** One for each language in which somebody writes. */
  const checkers = new Map<string, Spellchecker>();
  const languages = new Map<number, CheckerRequest & readonly [":spellcheck/set-dict", unknown]>();
  const localeOf = (window: number) => languages.get(window)?.[1].locale ?? "";

  function checkerOf(window: number): Spellchecker {
    const locale = localeOf(window);
    const known = checkers.get(locale);
    if (known) return known;
    const checker = new Spellchecker({
      files: folderStore(folder),
      download: fetchFrom(repository),
      answer: (answer) =>
        port.postMessage({ to: forAll.has(answer[0]) ? undefined : asker, answer } satisfies Answer),
    });
    checkers.set(locale, checker);
    return checker;
  }

  function closeUnused(windows: readonly number[]): void {
    for (const window of languages.keys()) if (!windows.includes(window)) languages.delete(window);
    const used = new Set([...languages.keys()].map(localeOf));
    for (const [locale, checker] of checkers) {
      if (used.has(locale)) continue;
      checker.close();
      checkers.delete(locale);
    }
  }

  async function answer({ from, request, windows }: Question): Promise<void> {
    asker = from;
    if (request[0] === ":spellcheck/set-dict") {
      languages.set(from, request);
      closeUnused(windows);
    }
    await checkerOf(from).take(request);
    if (request[0] !== ":spellcheck/learn") return;
    // The others read the learned words again.
    for (const [window, chosen] of languages)
      if (localeOf(window) !== localeOf(from)) await checkerOf(window).take(chosen);
  }

  let turn = Promise.resolve();
  port.on("message", (question: Question) => {
    if (question.request[0] === ":spellcheck/add-dict")
      return void checkerOf(question.from).take(question.request);
    turn = turn.then(() => answer(question));
  });
}
