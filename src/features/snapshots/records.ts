// Snapshots as the window keeps them.
import type { AppEvent } from "@client/core/loop/events";
import { event } from "@client/core/loop/events";
import type { RemoteRequest } from "@client/core/records/remote-data";
import { editedScript } from "@client/core/records/script-records";
import type { Topic } from "@client/core/routes/topics";
import type { State } from "@client/core/state/state";
import { minutes } from "@client/core/views/numbers";
import { query, question } from "@client/core/views/queries";
import { type DraftInfo, isSnapshotTopic } from "@client/shell/frame-queries";
import { type Dict, lookup } from "@model/data";
import type { Document, DraftId } from "@model/document/paragraph";
import { newestFirst, type Snapshot } from "@model/snapshots/snapshots";

/**
 * What is kept for one draft. The snapshots lie in a dictionary by id, so whoever needs an order
 * has to go through newestFirst.
 */
type SnapshotIndex = {
  /**
   * The revisions page finds its script by this and waits as long as it is unset.
   */
  readonly "script-id"?: string;
  readonly "by-id"?: Dict<string, Snapshot>;
  readonly "remote/error"?: boolean;
};

/** It has no document until it has come. */
type SnapshotData = {
  readonly id?: string;
  readonly "draft-id"?: DraftId;
  readonly document?: Document;
};

type Analyses = { readonly "by-id"?: Dict<string, Snapshot["analysis"]> };

/**
 * Both ids are needed: records are found by draft and then by snapshot, while documents are kept
 * by snapshot id alone.
 */
export type OfSnapshot = { readonly "snapshot-id": string; readonly "draft-id": DraftId };

declare module "@client/core/state/state" {
  interface State {
    readonly "draft-infos"?: Dict<DraftId, DraftInfo | null>;
    readonly snapshots?: { readonly drafts?: Dict<DraftId, SnapshotIndex> };
    /** Thousands of snapshots weigh little without them, so only lists and comparisons ask. */
    readonly "snapshot-analyses"?: Dict<DraftId, Analyses>;
    readonly "snapshot-data"?: Dict<string, SnapshotData>;
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":snapshots/for-draft": (id: DraftId) => SnapshotIndex | undefined;
    /** Newest first. */
    ":snapshots/list": (id: DraftId) => readonly Snapshot[];
    ":snapshots/analyses": (id: DraftId) => Analyses | undefined;
    /** The list with what led to each snapshot. */
    ":snapshots/analysed-list": (id: DraftId) => readonly Snapshot[];
    ":snapshots/record": (draftId: DraftId, id: string) => Snapshot | undefined;
    ":snapshot-data": (of: OfSnapshot) => SnapshotData | undefined;
    ":topic/draft-id": () => DraftId | undefined;
  }
}

/**
 * Used by the query and by fetchIndex alike, so that both fill the same place in the state.
 * Snapshots can be added to a draft, hence the age limit of five minutes.
 */
const indexRequest = (id: DraftId) => ({
  remote: question(":snapshots/for-draft", id),
  path: [":snapshots", ":drafts", id],
  "max-age": minutes(5),
});

/** The index comes along. */
const analysesRequest = (id: DraftId) => ({
  remote: question(":snapshots/analyses", id),
  path: [":snapshot-analyses", id],
  "max-age": minutes(5),
});

/** An older service sends them within the index. */
const withAnalyses = (snapshots: readonly Snapshot[], analyses: Analyses | undefined): readonly Snapshot[] =>
  snapshots.map((snapshot) => ({
    ...snapshot,
    analysis: lookup(analyses?.["by-id"], snapshot.id) ?? snapshot.analysis,
  }));

// A snapshot never changes.
const dataRequest = (of: OfSnapshot) => ({
  remote: question(":snapshot-data", of),
  path: [":snapshot-data", of["snapshot-id"]],
  "max-age": Number.MAX_SAFE_INTEGER,
});

query(":snapshots/for-draft", indexRequest);
query(":snapshot-data", dataRequest);
// A path into the index and no question of its own: it finds a record only after something else
// has brought the draft's index.
query(":snapshots/record", (draftId, id) => [":snapshots", ":drafts", draftId, ":by-id", id]);
query(":snapshots/list", (id) => ({
  inputs: [question(":snapshots/for-draft", id)],
  derive: (index: SnapshotIndex | undefined) => newestFirst(index?.["by-id"]),
}));
query(":snapshots/analyses", analysesRequest);
// The inputs arrive in the order of withAnalyses' parameters, so the two must be changed together.
// Snapshots whose analysis hasn't come are listed all the same.
query(":snapshots/analysed-list", (id) => ({
  inputs: [question(":snapshots/list", id), question(":snapshots/analyses", id)],
  derive: withAnalyses,
}));
query(":topic/draft-id", () => ({ inputs: [question(":topic")], derive: topicDraftId }));

/**
 * What a caller adds to a request, such as `then` or "on-error". It is spread last in the fetches
 * below and so also overrides their defaults.
 */
type Following = Partial<RemoteRequest>;

export const fetchIndex = (id: DraftId, following: Following = {}): AppEvent =>
  event(":remote/fetch", { ...indexRequest(id), "force?": true, ...following });

export const fetchAnalyses = (id: DraftId, following: Following = {}): AppEvent =>
  event(":remote/fetch", { ...analysesRequest(id), "force?": true, ...following });

/**
 * Unlike the two fetches above it doesn't set "force?" itself, in keeping with data that doesn't
 * age. A caller that wants it passes it along, as the PDF export does.
 */
export const fetchSnapshotData = (of: OfSnapshot, following: Following): AppEvent =>
  event(":remote/fetch", { ...dataRequest(of), ...following });

/**
 * The draft's position depends on the kind of topic: [":drafts", "d"] has it second,
 * [":snapshots", "s", "d"] third. Any topic that is neither of a draft, a merge nor a snapshot
 * gives undefined.
 */
export function topicDraftId(topic: Topic | undefined): DraftId | undefined {
  if (topic?.[0] === ":drafts" || topic?.[0] === ":merge") return topic[1];
  // Safe: every topic of a snapshot names its draft there.
  return isSnapshotTopic(topic) ? (topic?.[2] as DraftId) : undefined;
}

/** The snapshot that the topic is about. */
export function topicSnapshot(topic: Topic | undefined): OfSnapshot | undefined {
  const draftId = topicDraftId(topic);
  // A draft id isn't enough, since a ":drafts" topic has one too but names no snapshot. In a
  // comparison such as [":snapshots/compare", "s", "d", "r"] the result is s, the snapshot being
  // looked at, and not its base r.
  return draftId && isSnapshotTopic(topic)
    ? { "snapshot-id": String(topic?.[1]), "draft-id": draftId }
    : undefined;
}

/**
 * Undefined until the draft's index has been loaded; the lookups built on it pass that on instead
 * of failing.
 */
export const snapshotIndexOf = (state: State, id: DraftId): SnapshotIndex | undefined =>
  lookup(state.snapshots?.drafts, id);

/** Newest first. */
export const draftSnapshots = (state: State, id: DraftId): readonly Snapshot[] =>
  newestFirst(snapshotIndexOf(state, id)?.["by-id"]);

/** The same with what led to each, as far as somebody has asked for it. */
export const analysedSnapshots = (state: State, id: DraftId): readonly Snapshot[] =>
  withAnalyses(draftSnapshots(state, id), lookup(state["snapshot-analyses"], id));

/**
 * Undefined can mean that the index isn't loaded or that it lacks this id; callers can't tell
 * which.
 */
export const snapshotRecord = (state: State, of: OfSnapshot): Snapshot | undefined =>
  lookup(snapshotIndexOf(state, of["draft-id"])?.["by-id"], of["snapshot-id"]);

/**
 * Takes a missing id as well, so a comparison without a base can be asked about directly. A
 * document that hasn't come yet gives undefined too.
 */
export const snapshotDocument = (state: State, id: string | null | undefined): Document | undefined =>
  id ? lookup(state["snapshot-data"], id)?.document : undefined;

export const productionOf = (state: State) => editedScript(state)?.info?.production;
