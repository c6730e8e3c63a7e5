// Work that writes is recorded while it runs, so that the next start can close what a crash has left open.
import { forgetWith } from "@service/accounts/forgetting";
import { log } from "@service/log";
import { onStart } from "@service/requests/registry";
import type { Service } from "@service/start";
import { recordKind } from "@service/storage/store";

export type Unfinished = {
  readonly kind: "task" | "edits";
  readonly "draft-id": string;
  /** The session, or the copy. */
  readonly target: string;
};

declare module "@service/storage/store" {
  interface Records {
    ":unfinished-ai-work": Unfinished;
  }
}

recordKind(":unfinished-ai-work", ["kind", "draft-id"]);
forgetWith(":drafts", ":unfinished-ai-work", "draft-id");

const keyOf = (work: Unfinished): string => `${work["draft-id"]} ${work.target}`;

export const begin = ({ store }: Service, work: Unfinished): void =>
  void store.put(":unfinished-ai-work", keyOf(work), work);

export function end({ store }: Service, work: Unfinished): void {
  if (!store.isClosed()) store.remove(":unfinished-ai-work", keyOf(work));
}

export function afterRestart(
  kind: Unfinished["kind"],
  close: (service: Service, work: Unfinished) => void,
): void {
  onStart((service) => {
    for (const work of service.store.find(":unfinished-ai-work", "kind", kind)) {
      try {
        close(service, work);
      } catch (error) {
        log.error("Unfinished work of the assistant could not be closed", error);
      }
      end(service, work);
    }
  });
}
