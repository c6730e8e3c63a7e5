import type { ParagraphId } from "@model/document/rich-text";
import type { Service } from "@service/start";

export type Finishing = {
  /** The window that goes on to the review. */
  readonly by?: string | undefined;
  /** Of the copy. */
  readonly description?: string;
};

type LiveSession = {
  changed(id: ParagraphId): void;
  finish(how: Finishing): void;
};

/** By the service's store, which all its requests share. They don't outlive it. */
const sessions = new WeakMap<Service["store"], Map<string, LiveSession>>();

export function liveSessions({ store }: Service): Map<string, LiveSession> {
  const own = sessions.get(store) ?? new Map();
  sessions.set(store, own);
  return own;
}

export const liveKey = (accountId: string, draftId: string): string => `${accountId} ${draftId}`;

export const hasLiveEdits = (service: Service, accountId: string, draftId: string): boolean =>
  liveSessions(service).has(liveKey(accountId, draftId));
