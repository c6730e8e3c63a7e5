import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { Worker } from "node:worker_threads";
import { fieldsOf, topic } from "@desktop-host/loop/topics";
import { type WindowEvent, windowEvent } from "@desktop-host/loop/window-events";
import { component } from "@desktop-host/start/components";
import { jobFile } from "@engines/jobs/heavy-job";
import type { CheckerRequest } from "@model/spelling/messages";
import type { Answer, Question, Surroundings } from "./checker.job";

type Reply = (...events: readonly WindowEvent[]) => void;

declare module "@desktop-host/start/components" {
  interface Components {
    readonly ":app.system/spellchecker": {
      readonly ask: (question: Question, reply: Reply) => Promise<void>;
    };
  }
}

component(":app.system/spellchecker", {
  uses: [":app.system/broadcast"],
  start({ ":app.system/broadcast": broadcast }, host) {
    host.log.info("booting :app.system/spellchecker");
    const folder = join(host.userFolder, "dicts");
    const surroundings: Surroundings = { folder, repository: `${host.service}/dictionaries/` };
    const replies = new Map<number, Reply>();
    let thread: Promise<Worker> | undefined;

    async function startThread(): Promise<Worker> {
      mkdirSync(folder, { recursive: true, mode: 0o700 });
      const worker = new Worker(await jobFile("desktop-host/spelling/checker"), { workerData: surroundings });
      worker.unref();
      worker.on("message", ({ to, answer }: Answer) => {
        // Safe: the checker's answers are events that the client declares.
        const told = answer as unknown as WindowEvent;
        if (to === undefined) broadcast([told]);
        else replies.get(to)?.(told);
      });
      worker.once("error", (error) => {
        thread = undefined;
        host.log.error("The spellchecker has ended", error);
        broadcast([windowEvent(":spellcheck/failed", { message: error.message })]);
      });
      return worker;
    }

    host.log.info("booted :app.system/spellchecker");
    return {
      async ask(question, reply) {
        replies.set(question.from, reply);
        try {
          thread ??= startThread();
          (await thread).postMessage(question);
        } catch (error) {
          thread = undefined;
          reply(windowEvent(":spellcheck/failed", { message: String(error) }));
        }
      },
    };
  },
});

const topics = [
  ":spellcheck",
  ":spellcheck/dicts",
  ":spellcheck/set-dict",
  ":spellcheck/add-dict",
  ":spellcheck/correct",
  ":spellcheck/learn",
] as const;

for (const name of topics)
  topic(name, ({ parts, state, reply, window, inBackground }, payload) => {
    // Safe: what the checker can't use fails there, and is told as a failed check.
    const request = [name, fieldsOf(payload)] as unknown as CheckerRequest;
    const question = { from: window().id, request, windows: state.windows.map(({ id }) => id) };
    inBackground(() => parts[":app.system/spellchecker"].ask(question, reply));
  });
