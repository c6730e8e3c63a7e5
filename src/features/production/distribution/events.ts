import { offlineRefusal } from "@client/core/errors/offline-refusal";
import type { Effects } from "@client/core/loop/effects";
import { event, type HandlerContext, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { action, type Mutations } from "@client/core/records/mutations";
import { editedScriptId, type ScriptId } from "@client/core/records/script-records";
import { unsentTextPath } from "@client/core/state/account-settings";
import type { State } from "@client/core/state/state";
import { query, question } from "@client/core/views/queries";
import type { PersonEntry } from "@client/ui/displays/people";
import { type WritersClock, wordsOfFile, writersClock } from "@features/export/request";
import { type Dict, equal, getIn, lookup } from "@model/data";
import type { ExportRequest } from "@model/files/export-form";
import type { Distribution, DistributionLink } from "@model/production/distribution";
import { mayWrite, warning } from "../modes/refusals";
import { changesOf } from "../modes/state";

export type Composition = {
  readonly recipients: readonly PersonEntry[];
  readonly subject: string;
  readonly description: string;
  readonly changelog: string;
};

/** With the list of changes that the writer's own began from: newer pages have another. */
export type Typed = Partial<Composition> & { readonly "changelog-from"?: string };

type DistributionState = {
  readonly "open?"?: boolean;
  readonly "prepare?"?: boolean;
  /** While it isn't sent, the form shows. */
  readonly selected?: string | null;
};

type OfDistribution = { readonly "distro-id": string };

/**
 * What is typed into a form is kept unsent, so that it outlasts a reload. It belongs to the next distribution of its
 * kind: newer pages may take the place of those it was written for, or somebody else may send them.
 */
export const formKey = ({ "script-id": scriptId, info: { kind, date } }: Distribution): string =>
  [scriptId, kind, date].filter(Boolean).join(" ");
/** Earlier versions kept it by the distribution's id. */
export const formText = (key: string) => [":distributions", key] as const;
type Loading = { readonly "remote/loading?"?: boolean; readonly "remote/error"?: boolean };

declare module "@client/core/state/state" {
  interface EditState {
    readonly distribution?: DistributionState;
  }
  interface State {
    readonly "distros/info"?: Dict<string, Distribution>;
  }
}

declare module "@client/core/records/mutations" {
  interface Mutations {
    ":production.distro/prepare": (
      of: WritersClock & Pick<ExportRequest, "words"> & { readonly "script-id": ScriptId },
    ) => object;
    /** Goes on with those whom it has missed when it was sent already. */
    ":production.distro/send": (
      mail: OfDistribution & Partial<Composition> & { readonly "export-id"?: string },
    ) => object;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    ":production.distro/open": null;
    ":production.distro/close": null;
    ":production.distro/reload": null;
    ":production.distro/select": OfDistribution;
    /** Has the service make the script's PDF, once it has every word. */
    ":production.distro/prepare": null;
    ":production.distro/request-prepare": null;
    ":production.distro/prepare-failed": { readonly "mutation/error"?: string };
    /** Follows the preparation of a script or of a schedule's report, and shows the form. */
    ":schedule.distro/prepared": Partial<OfDistribution>;
    ":production.distro/send": OfDistribution & { readonly composition: Composition };
    ":production.distro/send-again": OfDistribution;
    ":production.distro/sent": OfDistribution & {
      readonly failed?: readonly string[];
      /** What has been typed since then is for another one. */
      readonly "again?"?: boolean;
    };
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":production.distro/state": () => DistributionState | undefined;
    /** Only what was typed. */
    ":production.distro/typed": (key: string, id: string) => Typed;
    /** The newest first. Their records come along. */
    ":distros/for-script": (
      id: ScriptId,
    ) => (Loading & { readonly "distro-ids"?: readonly string[] }) | undefined;
    ":distros/info": (id: string) => Partial<Distribution> | undefined;
    ":distros/links": (
      id: string,
    ) => (Loading & { readonly links?: readonly DistributionLink[] }) | undefined;
  }
}

const MINUTE = 60_000;

query(":production.distro/state", () => [":edit", ":distribution"]);
query(":production.distro/typed", (key, id) => ({
  inputs: [question(":settings/unsent", formText(key)), question(":settings/unsent", formText(id))],
  // Safe: only the form writes it.
  derive: (typed, former) => (typed ?? former ?? {}) as Typed,
}));
for (const id of [":distros/for-script", ":distros/info", ":distros/links"] as const)
  query(id, (of: string) => ({ remote: question(id, of), path: [id, of], "max-age": 10 * MINUTE }));

const distributionOps = changesOf<DistributionState>("distribution");

/** The list, and who has opened the one that shows: without a choice the newest. */
function fetching(state: State): Effects {
  const scriptId = editedScriptId(state);
  if (!scriptId) return {};
  const newest = getIn(state, [":distros/for-script", scriptId, ":distro-ids", 0]);
  const shown = state.edit?.distribution?.selected ?? newest;
  const routes = [
    question(":distros/for-script", scriptId),
    ...(typeof shown === "string" ? [question(":distros/links", shown)] : []),
  ];
  return { subscribe: routes.map((route) => ({ route, "force?": true })) };
}

handle(":production.distro/open", ({ state }) =>
  mergeEffects({ "apply-ops": distributionOps(state, { "open?": true }) }, fetching(state)),
);
handle(":production.distro/close", ({ state }) => ({
  "apply-ops": distributionOps(state, { "open?": false }),
}));
handle(":production.distro/reload", (context) => offlineRefusal(context) ?? fetching(context.state));

handle(":production.distro/select", ({ state }, { "distro-id": id }) => ({
  "apply-ops": distributionOps(state, { selected: id }),
  subscribe: lookup(state["distros/info"], id)?.["sent-at"]
    ? [{ route: question(":distros/links", id), "force?": true }]
    : [],
}));

const failed = event(":production.distro/prepare-failed", {});

handle(":production.distro/prepare", (context) => {
  const { state } = context;
  if (!mayWrite(state) || state.edit?.distribution?.["prepare?"]) return;
  const whenSent = event(":when-all-sent", {
    then: event(":production.distro/request-prepare"),
    "on-stored-work": failed,
  });
  return (
    offlineRefusal(context) ?? {
      "apply-ops": distributionOps(state, { "prepare?": true }),
      dispatch: [whenSent],
    }
  );
});

handle(":production.distro/request-prepare", ({ state, now, text }) => {
  const id = editedScriptId(state);
  if (!id) return;
  const pages = { "script-id": id, words: wordsOfFile(text), ...writersClock(now) };
  return {
    mutate: [
      {
        action: action(":production.distro/prepare", pages),
        then: event(":schedule.distro/prepared", {}),
        "on-error": failed,
      },
    ],
  };
});

handle(":production.distro/prepare-failed", ({ state, text }, { "mutation/error": error }) => ({
  "apply-ops": distributionOps(state, { "prepare?": false }),
  ...warning(
    error ??
      text("production/prepare-failed", "Error preparing distribution. Please try again or contact support."),
  ),
}));

handle(":schedule.distro/prepared", ({ state, text }, { "distro-id": id }) => {
  // The writer may have gone on to another script meanwhile.
  if (lookup(state["distros/info"], id ?? "")?.["script-id"] !== editedScriptId(state)) return undefined;
  const { "prepare?": wasPreparing, "open?": isOpen } = state.edit?.distribution ?? {};
  const ready = { "apply-ops": distributionOps(state, { "prepare?": false, selected: id }) };
  const open = event(":production.distro/open");
  if (isOpen) return ready;
  // A schedule's report opens the modal. Who has closed it meanwhile has gone on.
  if (!wasPreparing) return { ...ready, "after-typing": open };
  const notice = event(":notifications/show", {
    kind: ":success",
    message: text("production/distribution-ready", "Your distribution is ready to be sent."),
    button: { label: text("open", "Open"), event: open },
  });
  return { ...ready, dispatch: [notice] };
});

function sending(
  context: HandlerContext,
  mail: Parameters<Mutations[":production.distro/send"]>[0],
): Effects {
  const of = { "distro-id": mail["distro-id"], "again?": !mail.recipients };
  return (
    offlineRefusal(context) ?? {
      mutate: [
        {
          action: action(":production.distro/send", mail),
          then: event(":production.distro/sent", of),
          "error-notice": {
            "default-message": context.text(
              "production/send-failed",
              "The distribution could not be sent. Please try again.",
            ),
          },
          // Somebody else may have sent it, or prepared newer pages.
          refetch: event(":production.distro/reload"),
        },
      ],
    }
  );
}

handle(":production.distro/send", (context, { "distro-id": id, composition }) =>
  sending(context, {
    ...composition,
    "distro-id": id,
    "export-id": lookup(context.state["distros/info"], id)?.info.preview["export-id"],
  }),
);
handle(":production.distro/send-again", (context, of) => sending(context, of));

const typedIn = (state: State, key: string): unknown =>
  getIn(state, unsentTextPath(state["current-account"]?.id, formText(key)));

handle(
  ":production.distro/sent",
  ({ state, asked, text }, { "distro-id": id, failed: addresses = [], "again?": isAgain }) => {
    const distribution = lookup(state["distros/info"], id);
    const sent = isAgain ? [] : [id, ...(distribution ? [formKey(distribution)] : [])];
    // Many mails take a while, and what was typed meanwhile is for the next distribution.
    const keys = sent.filter((key) => equal(typedIn(asked, key), typedIn(state, key)));
    const failure = text("production/mails-failed", "No mail could be sent to %1.", [addresses.join(", ")]);
    const success = event(":notifications/show", {
      kind: ":success",
      message: text("production/distribution-sent", "Your distribution has been sent."),
    });
    return mergeEffects(
      fetching(state),
      { dispatch: keys.map((key) => event(":settings/keep-unsent", { p: formText(key), v: null })) },
      // The window itself shows who has got it.
      addresses.length > 0
        ? warning(failure)
        : { dispatch: state.edit?.distribution?.["open?"] ? [] : [success] },
    );
  },
);
