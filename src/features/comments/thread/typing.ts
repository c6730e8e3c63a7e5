// Who is typing in a thread or a chat.

import { event, handle } from "@client/core/loop/events";
import { setAt } from "@client/core/state/set-at";
import { query, question } from "@client/core/views/queries";
import { pathQueries } from "@client/core/views/query-table/path-queries";
import type { Dict } from "@model/data";
import { keys, lookup, type ValueSet } from "@model/data";
import { assistantAccountId } from "@model/product/assistant";
import { commentsOf } from "../state";

type Typist = { readonly "comment-id": string; readonly "account-id": string };

declare module "@client/core/loop/events" {
  interface Events {
    ":backend/comment-typing": Typist & { readonly "for-ms": number };
    ":comments/typing-over": Typist & { readonly until: number };
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":comments/writing": (rootId: string) => Dict<string, number> | undefined;
    ":comments/accounts-writing": (rootId: string) => readonly string[];
  }
}

const pathOf = (rootId: string) => [":edit", ":comments", ":writing", rootId] as const;

handle(":backend/comment-typing", ({ now }, { "for-ms": lasts, ...typist }) => {
  const p = pathOf(typist["comment-id"]);
  if (lasts === 0) return { "apply-ops": [{ p, unset: typist["account-id"] }] };
  const until = now + lasts;
  return {
    "apply-ops": [setAt([...p, typist["account-id"]], until)],
    dispatch: [{ event: event(":comments/typing-over", { ...typist, until }), "delay-ms": lasts }],
  };
});

handle(":comments/typing-over", ({ state }, { "comment-id": rootId, "account-id": accountId, until }) =>
  lookup(lookup(commentsOf(state).writing, rootId), accountId) === until
    ? { "apply-ops": [{ p: pathOf(rootId), unset: accountId }] }
    : undefined,
);

pathQueries({ ":comments/writing": pathOf });

query(":comments/accounts-writing", (rootId) => ({
  inputs: [question(":comments/writing", rootId), question(":collab/accounts")],
  derive: (writing: Dict<string, number> | undefined, present: ValueSet<string>) =>
    [...keys(writing)].filter((id) => id === assistantAccountId || present.has(id)),
  "check-equals?": true,
}));
