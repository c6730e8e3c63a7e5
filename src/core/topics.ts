import type { Keyword } from "../data";
import type { Effects } from "./effects";
import type { State } from "./state";

/**
 * Every kind of screen with the elements that follow it in its topic. The folder that owns one declares it:
 *
 *     declare module "../core/topics" {
 *       interface Topics { ":drafts": [draftId: DraftId] }
 *     }
 */
// biome-ignore lint/suspicious/noEmptyInterface: the features fill it
export interface Topics {}

export type TopicKind = keyof Topics;

/** The client's route: `[":drafts", draftId]`, `[":desk", ":projects"]`. */
export type Topic = readonly [kind: Keyword, ...elements: unknown[]];

export const topic = <Kind extends TopicKind>(
  kind: Kind,
  ...elements: Topics[Kind] extends readonly unknown[] ? Topics[Kind] : never
): Topic => [kind, ...(elements as readonly unknown[])] as unknown as Topic;

// biome-ignore lint/suspicious/noConfusingVoidType: a method without effects simply returns
type Result = Effects | undefined | void;

/** What the client does when a screen is entered or left, and when the connection comes or goes on it. */
export type TopicMethods = {
  readonly transition: (state: State, entered: Topic) => Result;
  readonly exit: (state: State, entered: Topic) => Result;
  readonly "on-connect": (state: State) => Result;
  readonly "on-disconnect": (state: State) => Result;
};

export type TopicMethod = keyof TopicMethods;

const methods = new Map<string, Partial<TopicMethods>>();

/** Registers methods of a topic kind; several folders may add to one kind, each method has one owner. */
export function onTopic(kind: TopicKind, added: Partial<TopicMethods>): void {
  methods.set(kind, { ...methods.get(kind), ...added });
}

export const topicMethod = <Name extends TopicMethod>(
  kind: Keyword,
  name: Name,
): TopicMethods[Name] | undefined => methods.get(kind)?.[name];
