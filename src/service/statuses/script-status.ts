import { CalendarDate } from "@internationalized/date";
import { dict, equal, isKeyword } from "@model/data";
import { isNothing } from "@model/data/shapes";
import type { PlainDate } from "@model/document/dates";
import {
  type CurrentStatus,
  findStatus,
  joinedPeople,
  type StatusChange,
  statusName,
} from "@model/statuses/statuses";
import { forgetWith } from "@service/accounts/forgetting";
import { notify } from "@service/notifications/notify";
import { type SignedIn, serveAction, serveQuery } from "@service/requests/registry";
import {
  type Fields,
  fieldsOf,
  isText,
  notFound,
  optionalText,
  Refusal,
  refused,
  wholeNumber,
} from "@service/requests/request-checks";
import type { Script } from "@service/scripts/records";
import { scriptFor, scriptRole } from "@service/sharing/access";
import { newId } from "@service/storage/ids";
import { recordKind } from "@service/storage/store";
import { accountsWithScript, windowsOf } from "./audience";
import { scriptStatuses } from "./stored-statuses";

declare module "@service/storage/store" {
  interface Records {
    ":status-changes": StatusChange;
  }
}

recordKind(":status-changes", ["script-id"]);
forgetWith(":scripts", ":status-changes", "script-id");

function deadlineIn(fields: Fields, before: PlainDate | null): PlainDate | null {
  if (fields["deadline"] === undefined) return before;
  if (isNothing(fields["deadline"])) return null;
  const given = fieldsOf(fields["deadline"]);
  const [year, month, day] = [
    wholeNumber(given, "year"),
    wholeNumber(given, "month"),
    wholeNumber(given, "day"),
  ];
  const real = new CalendarDate(year, month, day);
  if (real.year !== year || real.month !== month || real.day !== day) throw new Refusal(400);
  return { year, month, day };
}

/** Somebody who has lost the script since they were assigned drops out; nobody new may be a stranger. */
function assigneesIn(
  fields: Fields,
  present: ReadonlySet<string>,
  before: readonly string[],
): readonly string[] {
  const chosen = fields["assigned"] === undefined ? before : (fields["assigned"] ?? []);
  const from = fields["assigned-from"] ?? before;
  if (![chosen, from].every((people) => Array.isArray(people) && people.every(isText)))
    throw new Refusal(400);
  // Safe: checked above.
  const assigned = joinedPeople(before, from as readonly string[], chosen as readonly string[]);
  if (assigned.some((id) => !present.has(id) && !before.includes(id)))
    throw refused("Only people who have the script can be assigned.");
  return [...new Set(assigned)].filter((id) => present.has(id));
}

/** Who is newly assigned hears that, and all others what has become of the script. */
function tellOfChange(
  request: SignedIn,
  script: Script,
  change: StatusChange,
  sharers: readonly string[],
): void {
  const { step = null, deadline, assigned, message, "step-entry": entry } = change;
  const before = script["current-status"];
  const cause = {
    kind: "draft-status-changed",
    "performer-id": change["created-by"],
    "script-id": script.id,
    "draft-id": script["master-id"],
  } as const;
  const info = { "status-id": step, ...(entry && { "status-label": statusName(entry) }) };
  const isNew = (id: string) => Boolean(assigned?.includes(id) && !before?.assigned?.includes(id));
  const withMessage = { ...info, "status-message": message };
  notify(request, { ...cause, info: { ...withMessage, "assigned?": true } }, sharers.filter(isNew));
  const isNewStep = step !== (before?.step ?? null);
  const isOfPeopleOnly = !isNewStep && message === "" && equal(deadline, before?.deadline ?? null);
  if (isOfPeopleOnly) return;
  notify(
    request,
    { ...cause, info: isNewStep ? info : withMessage },
    sharers.filter((id) => !isNew(id)),
  );
}

/** What a window doesn't send stays as it is; null takes a value away. */
serveAction(":scripts/set-status", (request, params, { script }) => {
  const { store, account } = request;
  const fields = fieldsOf(params);
  const before = script["current-status"];
  const step = fields["step"] === undefined ? before?.step : fields["step"];
  const entry = isKeyword(step) ? findStatus(scriptStatuses(store, script), ":script", step) : undefined;
  if (!isNothing(fields["step"]) && !entry) throw refused("This status has been removed.");
  const audience = accountsWithScript(store, script);
  const current: CurrentStatus = {
    step: entry?.status ?? null,
    deadline: deadlineIn(fields, before?.deadline ?? null),
    assigned: assigneesIn(fields, audience, before?.assigned ?? []),
  };
  const change: StatusChange = {
    ...current,
    id: newId(),
    "script-id": script.id,
    message: optionalText(fields, "message").trim(),
    ...(entry && { "step-entry": entry }),
    "created-by": account.id,
    "inserted-at": new Date(),
    serial: store.find(":status-changes", "script-id", script.id).length,
  };
  const told = { "script-id": script.id, "current-status": current };
  store.transaction(() => {
    store.put(":status-changes", change.id, change);
    store.put(":scripts", script.id, { ...script, "current-status": current });
    const sharers = [...audience].filter((id) => scriptRole(store, id, script));
    tellOfChange(request, script, change, sharers);
    for (const window of windowsOf(request, audience)) window.send(":scripts/status-changed", told);
  });
  return { then: told };
});

serveQuery(":scripts/status-history", ({ store, account }, id) => {
  const { script } = scriptFor(store, account.id, String(id), "readonly");
  if (!scriptRole(store, account.id, script)) throw notFound();
  const changes = store
    .find(":status-changes", "script-id", script.id)
    .toSorted((a, b) => b.serial - a.serial);
  return dict([[[":scripts/status-history", script.id], { changes }]]);
});
