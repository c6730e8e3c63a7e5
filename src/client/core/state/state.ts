import type { Document } from "@model/document/paragraph";
import type { Topic } from "../routes/topics";

/** The one immutable map that a client shows. Each feature declares the keys that it owns. */
export interface State {
  readonly document?: Document;
  /** The screen that the window shows, and the one before it. */
  readonly topic?: Topic;
  readonly "previous-topic"?: Topic | null;
  readonly edit?: EditState;
  readonly "env-info"?: EnvInfo;
}

/** What the window holds beside the stored records: panels, selection, undo stacks, sending. Features add their keys. */
// biome-ignore lint/suspicious/noEmptyInterface: the features fill it
export interface EditState {}

/** Facts about this window, its device and its build. */
// biome-ignore lint/suspicious/noEmptyInterface: the features fill it
export interface EnvInfo {}
