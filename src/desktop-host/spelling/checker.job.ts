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

/** `from` is the window that asked, or nothing for what concerns them all. */
export type Question = { readonly from: number; readonly request: CheckerRequest };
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
  const checker = new Spellchecker({
    files: folderStore(folder),
    download: fetchFrom(repository),
    answer: (answer) =>
      port.postMessage({ to: forAll.has(answer[0]) ? undefined : asker, answer } satisfies Answer),
  });
  let turn = Promise.resolve();
  port.on("message", ({ from, request }: Question) => {
    if (request[0] === ":spellcheck/add-dict") return void checker.take(request);
    turn = turn.then(() => {
      asker = from;
      return checker.take(request);
    });
  });
}
