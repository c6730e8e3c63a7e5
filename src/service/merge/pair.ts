import type { Role } from "@model/sharing/roles";
import type { Draft } from "@service/drafts/records";
import { notFound } from "@service/requests/request-checks";
import { draftFor } from "@service/sharing/access";
import type { Service } from "@service/start";

export type MergePair = { readonly copy: Draft; readonly main: Draft };

export const isMergeTopic = (topic: unknown): boolean => Array.isArray(topic) && topic[0] === ":merge";

export function copyIdOf(topic: unknown): string {
  const [kind, id] = Array.isArray(topic) ? topic : [];
  if (kind !== ":merge" || typeof id !== "string") throw notFound();
  return id;
}

/** A branch copy and its main draft, if the account has the role in the first and `inMain` in the second. */
export function mergePair(
  { store }: Service,
  accountId: string,
  copyId: string,
  role: Role,
  inMain: Role = role,
): MergePair {
  const { draft: copy, script } = draftFor(store, accountId, copyId, role);
  if (copy.master) throw notFound();
  return { copy, main: draftFor(store, accountId, script["master-id"], inMain).draft };
}
