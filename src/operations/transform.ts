import { InvariantError } from "../data";
import type { TransformedPair } from "./pairs/arrange-paragraphs";
import { transformPair } from "./pairs/transform-pair";
import type { TransformOptions } from "./transform-text";
import type { DocumentOperation } from "./types";

type Operations = readonly DocumentOperation[];

/** The local operation as it applies after the base. */
export const rebase = (base: DocumentOperation, operation: DocumentOperation): Operations =>
  transformPair(base, operation)[1];

/** The base as it applies after the local operation. */
export const tfbase = (base: DocumentOperation, operation: DocumentOperation): Operations =>
  transformPair(base, operation)[0];

/** No real pair needs more; a rule that answers with ever more operations must not hang the application. */
const maximumSteps = 300;

type Steps = { left: number };

function transformOne(
  base: Operations,
  operation: DocumentOperation,
  options: TransformOptions | undefined,
  steps?: Steps,
): TransformedPair {
  const after: DocumentOperation[] = [];
  let current: Operations = [operation];
  for (const remote of base) {
    if (current.length === 0) {
      after.push(remote);
      continue;
    }
    const budget = steps ?? { left: maximumSteps };
    let remotes: Operations = [remote];
    const next: DocumentOperation[] = [];
    for (const local of current) {
      if (--budget.left < 0)
        throw new InvariantError("Operations can't be transformed", { remote, operation });
      const [newRemotes, locals] =
        remotes.length === 1
          ? transformPair(remotes[0]!, local, options)
          : transformOne(remotes, local, options, budget);
      remotes = newRemotes;
      next.push(...locals);
    }
    after.push(...remotes);
    current = next;
  }
  return [after, current];
}

/** The remote operations as they apply after the local one, and the local one as it applies after all of them. */
export const transformOpList = (
  remote: Operations,
  operation: DocumentOperation,
  options?: TransformOptions,
): TransformedPair => transformOne(remote, operation, options);

/**
 * The remote operations as they apply after all local ones, and the local ones as they apply after them: one list,
 * or none when nothing is left to do.
 */
export function transformOpLists(
  remote: Operations,
  local: Operations,
  options?: TransformOptions,
): readonly [remote: Operations, local: readonly Operations[]] {
  let after = remote;
  const rebased: DocumentOperation[] = [];
  for (const operation of local) {
    const [newRemote, operations] = transformOne(after, operation, options);
    after = newRemote;
    rebased.push(...operations);
  }
  return [after, rebased.length > 0 ? [rebased] : []];
}

/**
 * What the service does with a late envelope. Given the operations since its base, in order, it gives the
 * envelope's lists as they apply now, to store and send on, and those operations as its writer must apply them
 * on top of the envelope, to send back with the acknowledgement.
 */
export function rebaseEnvelope(
  since: Operations,
  lists: readonly Operations[],
): { readonly lists: readonly Operations[]; readonly since: Operations } {
  let after = since;
  const rebased: Operations[] = [];
  for (const list of lists) {
    const [newSince, operations] = transformOpLists(after, list);
    after = newSince;
    rebased.push(...operations);
  }
  return { lists: rebased, since: after };
}
