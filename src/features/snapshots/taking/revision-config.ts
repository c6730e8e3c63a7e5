// The choices of the snapshot dialog, which are sent together on Save.

import { errorNotice } from "@client/core/errors/error-notice";
import type { Effects } from "@client/core/loop/effects";
import { type AppEvent, event, handle } from "@client/core/loop/events";
import { action } from "@client/core/records/mutations";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { query } from "@client/core/views/queries";
import { lookup } from "@model/data";
import {
  isNamed,
  nextProductionRevision,
  nextRevisionColor,
  type ProductionRevision,
  productionRevision,
  productionRevisions,
  type Snapshot,
} from "@model/snapshots/snapshots";
import { draftSnapshots, type OfSnapshot, productionOf, snapshotRecord } from "../records";
import { TRACKING_STARTED } from "../texts";

type Intent = ":create" | ":editing";

export type RevisionConfig = OfSnapshot & {
  readonly "open?": boolean;
  readonly intent: Intent;
  /** As the dialog found it. Only what differs from that is sent. */
  readonly record: Snapshot;
  readonly description?: string;
  readonly "colored-revision?": boolean;
  readonly "has-colored-revisions?": boolean;
  readonly "revision-color"?: string;
  readonly "revision-id"?: string;
  readonly "file-as-label"?: string;
  readonly "next-color"?: string;
  readonly "next-color-label"?: string;
  /** Filing blue first files the tracking base as white. */
  readonly "needs-white-revision?": boolean;
  readonly revisions: readonly ProductionRevision[];
  /** Changes were marked when the dialog opened. */
  readonly "tracked?": boolean;
  readonly "track?": boolean;
  readonly "keep-marks?": boolean;
};

/** Only the keys that are sent change; null clears one. */
type SnapshotInfo = OfSnapshot & {
  readonly description?: string | null;
  readonly "revision-color"?: string | null;
  readonly "revision-id"?: string | null;
  readonly "track?"?: boolean;
  readonly "keep-marks?"?: boolean;
};

declare module "@client/core/records/mutations" {
  interface Mutations {
    ":snapshots/update-info": (info: SnapshotInfo) => object;
  }
}

declare module "@client/core/state/state" {
  interface EditState {
    readonly "revision-config"?: RevisionConfig;
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":snapshots/revision-config": () => RevisionConfig | undefined;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    ":snapshots/open-revision-config": OfSnapshot & {
      readonly intent?: Intent;
    };
    ":snapshots/close-revision-config": null;
    ":snapshots/set-description": { readonly description: string };
    ":snapshots/set-revision-color": { readonly color: string };
    ":snapshots/select-revision": { readonly id: string };
    ":snapshots/toggle-colored-revision": null;
    ":snapshots/toggle-track": null;
    ":snapshots/toggle-keep-marks": null;
    /** Asks before a revision loses its colour. */
    ":snapshots/maybe-clear-annotation": null;
    /** Saves the dialog. */
    ":snapshots/update-info": { readonly "white-filed?"?: boolean };
  }
}

export const NAME_FIELD_ID = "revision-config-description-input";

const configPath = [":edit", ":revision-config"] as const;

query(":snapshots/revision-config", () => configPath);

const trackingBaseOf = (state: State, { "draft-id": id }: OfSnapshot): string | undefined =>
  (state.edit?.draft?.["tracking-base-id"] ?? lookup(state["draft-infos"], id)?.["tracking-base-id"]) ||
  undefined;

function followingRevision(
  state: State,
  of: OfSnapshot,
  color: string | undefined,
  revisionId: string | undefined,
) {
  const all = draftSnapshots(state, of["draft-id"]);
  const following = nextProductionRevision(productionOf(state), all, revisionId);
  return {
    "next-color": following?.color ?? nextRevisionColor(all, [color, "white"]),
    "next-color-label": following?.label,
  };
}

function configFor(state: State, of: OfSnapshot, record: Snapshot, intent: Intent): RevisionConfig {
  const all = draftSnapshots(state, of["draft-id"]);
  const production = productionOf(state);
  const revisions = productionRevisions(production);
  const paletteColor = nextRevisionColor(all);
  const baseId = trackingBaseOf(state, of);
  const filed = productionRevision(production, record.info["revision-id"]);
  const target = record["revision-color"] ? undefined : nextProductionRevision(production, all, filed?.id);
  const needsWhite =
    Boolean(baseId) && baseId !== record.id && paletteColor === "white" && !target && !record.description;
  const color = target?.color ?? (needsWhite ? "blue" : (record["revision-color"] ?? paletteColor));
  return {
    ...of,
    ...followingRevision(state, of, color, target?.id),
    "open?": true,
    intent,
    record,
    description: record.description || target?.label,
    // Whoever gives a snapshot another name doesn't mean to file it.
    "colored-revision?": Boolean(record["revision-color"] || (!isNamed(record) && revisions.length > 0)),
    "has-colored-revisions?": all.some((snapshot) => snapshot["revision-color"]),
    "revision-color": color,
    "revision-id": target?.id ?? filed?.id,
    "file-as-label": filed?.label ?? target?.label,
    "needs-white-revision?": needsWhite,
    revisions,
    "tracked?": Boolean(baseId),
    "track?": Boolean(baseId) || revisions.length > 0,
    "keep-marks?": false,
  };
}

handle(":snapshots/open-revision-config", ({ state }, { intent = ":create", ...payload }) => {
  const of = { "snapshot-id": payload["snapshot-id"], "draft-id": payload["draft-id"] };
  const record = snapshotRecord(state, of);
  if (!record) return;
  return {
    "apply-ops": [setAt(configPath, configFor(state, of, record, intent))],
    "focus-field": NAME_FIELD_ID,
  };
});

function changing(
  state: State,
  change: (config: RevisionConfig) => Partial<RevisionConfig>,
): Effects | undefined {
  const config = state.edit?.["revision-config"];
  return config && { "apply-ops": [setAt(configPath, { ...config, ...change(config) })] };
}

const configuredId = ({ edit }: State) => edit?.["revision-config"]?.["snapshot-id"];

// The answer for one snapshot leaves the dialog for the next alone.
handle(":snapshots/close-revision-config", ({ state, asked }) =>
  configuredId(state) === configuredId(asked) ? changing(state, () => ({ "open?": false })) : undefined,
);
handle(":snapshots/set-description", ({ state }, { description }) =>
  changing(state, () => ({ description })),
);
handle(":snapshots/set-revision-color", ({ state }, { color }) =>
  changing(state, () => ({ "revision-color": color })),
);

handle(":snapshots/select-revision", ({ state }, { id }) =>
  changing(state, (config) => {
    const { color, label } = productionRevision(productionOf(state), id) ?? {};
    return {
      "revision-id": id,
      "revision-color": color,
      "file-as-label": label,
      // Only the proposed name follows, not one that was typed.
      ...(config.description === config["file-as-label"] && { description: label }),
      ...followingRevision(state, config, color, id),
    };
  }),
);

for (const [id, flag] of [
  [":snapshots/toggle-colored-revision", "colored-revision?"],
  [":snapshots/toggle-track", "track?"],
  [":snapshots/toggle-keep-marks", "keep-marks?"],
] as const)
  handle(id, ({ state }) => changing(state, (config) => ({ [flag]: !config[flag] })));

handle(":snapshots/maybe-clear-annotation", ({ state, text }) => {
  const then = event(":snapshots/toggle-colored-revision");
  if (!state.edit?.["revision-config"]?.["colored-revision?"]) return { dispatch: [then] };
  const message = text("snapshots/clear-color", "Remove the revision color?");
  const info = text("snapshots/clear-color-info", "Once saved, its changes count towards the next revision.");
  return { dispatch: [event(":ui.prompt/open", { message, info, then })] };
});

/** Only the dialog waits for the answer. */
export const saveSnapshotInfo = (info: SnapshotInfo, then?: AppEvent): AppEvent =>
  event(":mutate", {
    action: action(":snapshots/update-info", info),
    then,
    "closes-dialog?": then !== undefined,
    "on-error": errorNotice("The snapshot could not be saved", "snapshots/not-saved"),
  });

/** A name that the writer gave stays. */
function whiteRevision(state: State, base: OfSnapshot): SnapshotInfo {
  const name = snapshotRecord(state, base)?.description;
  const description = name && !name.startsWith(TRACKING_STARTED) ? name : "White Revision";
  return { ...base, description, "revision-color": "white" };
}

handle(":snapshots/update-info", ({ state }, payload) => {
  const { "white-filed?": isWhiteFiled } = payload ?? {};
  const config = state.edit?.["revision-config"];
  if (!config?.["open?"]) return;
  const of = { "snapshot-id": config["snapshot-id"], "draft-id": config["draft-id"] };
  const color = config["colored-revision?"] ? config["revision-color"] : undefined;
  const revisionId = config["colored-revision?"] ? config["revision-id"] : undefined;
  const baseId = trackingBaseOf(state, of);
  if (config["needs-white-revision?"] && !isWhiteFiled && color === "blue" && !revisionId && baseId) {
    const again = event(":snapshots/update-info", { "white-filed?": true });
    return { dispatch: [saveSnapshotInfo(whiteRevision(state, { ...of, "snapshot-id": baseId }), again)] };
  }
  const startsRevision =
    config.revisions.length === 0 && Boolean(color && baseId) && !snapshotRecord(state, of)?.description;
  const { record } = config;
  const description = config.description?.trim() || "Saved draft";
  const info = {
    ...of,
    ...(description !== record.description && { description }),
    ...(color !== (record["revision-color"] || undefined) && { "revision-color": color ?? null }),
    ...(revisionId !== (record.info["revision-id"] || undefined) && { "revision-id": revisionId ?? null }),
    // Renaming an old snapshot must not move everybody's base to it.
    ...(config.intent === ":create" && {
      "track?": config["track?"] || startsRevision,
      "keep-marks?": config["keep-marks?"],
    }),
  };
  return { dispatch: [saveSnapshotInfo(info, event(":snapshots/close-revision-config"))] };
});
