import type { Topic } from "@client/core/routes/topics";
import type { State } from "@client/core/state/state";
import { query, question } from "@client/core/views/queries";
import { pathQueries } from "@client/core/views/query-table/path-queries";
import { type Dict, lookup, type ValueSet, values } from "@model/data";
import { listedNotifications, type Notification, type NotificationPlace } from "@model/notifications/kinds";

type Records = Dict<string, Notification>;

type ListState = {
  readonly "open?"?: boolean;
  readonly "shown-limit"?: number;
  /** Whose settings are open; the account's when it names nothing. */
  readonly "settings-target"?: NotificationPlace;
};

/** Order and count are derived: the desk and every draft start the window's state anew. */
type NotificationList = ListState & { readonly order: readonly string[]; readonly "unseen-count": number };

declare module "@client/core/state/state" {
  interface State {
    /** The account's. The passing notices of `:notifications/show` are something else, and lie in `edit`. */
    readonly notifications?: Records | null;
    readonly "notifications/current"?: {
      readonly notifications?: readonly Notification[];
      /** The account has no other. */
      readonly "only-window?"?: boolean;
    };
    /** Those that have come or changed since the last fetch went out. */
    readonly "notifications/fresh"?: ValueSet<string> | null;
    /** The account for which they were fetched on this connection; false once the line has gone. */
    readonly "notifications/followed"?: string | false | null;
  }
  interface EditState {
    readonly "notifications/system"?: ListState;
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":notifications/current": () => unknown;
    ":notifications/all": () => Records | undefined;
    ":notifications/by-id": (id: string) => Notification | undefined;
    ":notifications/list-state": () => ListState | undefined;
    ":notifications/system": () => NotificationList;
    /** Read it with the functions of `model/notifications/settings`. */
    ":notifications/settings": () => unknown;
    ":notifications.settings/target": () => NotificationPlace | undefined;
  }
}

export const listPath = [":edit", ":notifications/system"] as const;
export const filterSetting = ":notifications/filter";
export const PAGE_SIZE = 100;

pathQueries({
  ":notifications/all": [":notifications"],
  ":notifications/by-id": (id) => [":notifications", id],
  ":notifications/list-state": listPath,
  ":notifications/settings": [":current-account", ":settings", ":notifications"],
  ":notifications.settings/target": [...listPath, ":settings-target"],
});

query(":notifications/current", () => ({ "server-only": true }));

export const notificationById = (state: State, id: string): Notification | undefined =>
  lookup(state.notifications, id);

/** What "This Project" or "This Script" means on a screen; nothing on the rest of the desk. */
export function placeInView(
  topic: Topic | undefined,
  draftId: string | undefined,
): NotificationPlace | undefined {
  if (topic?.[0] === ":desk/project-folder") return { "project-id": topic[1] };
  if (topic?.[0] !== ":desk") return draftId ? { "draft-id": draftId } : undefined;
  const isProject = topic[1] === ":projects" || topic[1] === "projects";
  return isProject && topic[2] ? { "project-id": topic[2] } : undefined;
}

const isAt = (place: NotificationPlace, { action }: Notification): boolean =>
  place["project-id"]
    ? action["project-id"] === place["project-id"]
    : action["draft-id"] === place["draft-id"];

export function shownNotifications(
  records: Records | null | undefined,
  filter: unknown,
  place: NotificationPlace | undefined,
): readonly Notification[] {
  const listed = listedNotifications(values(records));
  return filter === ":this" && place ? listed.filter((each) => isAt(place, each)) : listed;
}

query(":notifications/system", () => ({
  inputs: [
    question(":notifications/all"),
    question(":notifications/list-state"),
    question(":ui/setting-value", filterSetting),
    question(":topic"),
    question(":edited-draft/id"),
  ],
  derive: (
    records: Records | undefined,
    list: ListState | undefined,
    filter: unknown,
    topic?: Topic,
    draftId?: string,
  ) => ({
    ...list,
    order: shownNotifications(records, filter, placeInView(topic, draftId)).map(({ id }) => id),
    "unseen-count": listedNotifications(values(records)).filter((each) => !each["seen-at"]).length,
  }),
}));
