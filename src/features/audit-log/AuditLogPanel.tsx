/*
 * Shows what was recorded about the open draft, under a heading for each day. The query declares
 * where the log is asked for and where its answer is kept; `Log` reads it and puts in the
 * headings, and `Entry` draws one record. The view is registered as `audit-log/panel` and shows
 * loading dots until the id of the draft is known.
 */
import { query, question } from "@client/core/views/queries";
import { clockText, dayText } from "@client/core/views/time-text";
import { useApp, useQuery } from "@client/core/views/view";
import { placeView } from "@client/shell/places";
import { PlainLoadingDots } from "@client/ui/displays/Dots";
import { EmptyState } from "@client/ui/displays/EmptyState";
import { ColorPill } from "@client/ui/displays/Pill";
import type { Color } from "@client/ui/styles/colors";
import type { AuditEntry, AuditedAction } from "@model/audit-log/entries";
import type { DraftId } from "@model/document/paragraph";
import { Fragment } from "react";

/**
 * The fields are independent: entries from an earlier answer can stay on screen while the log
 * loads again or after an error.
 */
type AuditLog = {
  /** Newest first. */
  readonly entries?: readonly AuditEntry[];
  readonly "remote/loading?"?: boolean;
  readonly "remote/error"?: boolean;
};

declare module "@client/core/views/queries" {
  interface Queries {
    ":audit-logs/for-draft": (id: DraftId) => AuditLog | undefined;
  }
}

// The draft id is part of both the question and the path, so the logs of two drafts are kept
// apart.
query(":audit-logs/for-draft", (id) => ({
  remote: question(":audit-logs/for-draft", id),
  path: [":audit-logs/for-draft", id],
  "max-age": 5000,
}));

/**
 * The type asks for an entry per `AuditedAction`, so an action added to the model doesn't compile
 * until it has a label and a color here. The label is the default text for the key `audit-log/`
 * followed by the action.
 */
const labels: { readonly [Action in AuditedAction]: readonly [text: string, color: Color] } = {
  open: ["Opened", "gray"],
  export: ["Exported", "orange"],
  snapshot: ["Snapshot", "blue"],
  revert: ["Reverted", "red"],
  copy: ["Copied", "teal"],
  merge: ["Merged", "green"],
  access: ["Access", "violet"],
};

/**
 * The time loses its first whitespace to fit the narrow column: "3:45 PM" would become "3:45PM".
 * The name is left blank while the account isn't known.
 */
function Entry({ entry }: { readonly entry: AuditEntry }) {
  const { text } = useApp();
  const [label, color] = labels[entry.action];
  return (
    <div className="flex items-start gap2 pv1p5 f7">
      <span className="flex-n f8 muted" style={{ width: "3.5rem" }}>
        {clockText(entry["inserted-at"]).replace(/\s/, "")}
      </span>
      <span className="flex-g1 minw-0">
        <span className="db semibold truncate">{useQuery(":account-info", entry["account-id"])?.name}</span>
        {entry.description && <span className="db f8 muted">{entry.description}</span>}
      </span>
      <ColorPill color={color} className="ph1p5" fontSize="f9">
        {text(`audit-log/${entry.action}`, label)}
      </ColorPill>
    </div>
  );
}

function Log({ id }: { readonly id: DraftId }) {
  const { text } = useApp();
  // Before the first answer there is no log at all; the empty object lets the fields be read as
  // undefined.
  const {
    entries,
    "remote/loading?": isLoading,
    "remote/error": hasFailed,
  } = useQuery(":audit-logs/for-draft", id) ?? {};
  // Runs parallel to `entries`. A heading is drawn where a day differs from the one before: for
  // Tuesday, Tuesday, Monday that is at 0 and 2, since index 0 is compared with undefined. This
  // relies on the entries being sorted by time; otherwise a day could get several headings.
  const days = entries?.map((entry) => dayText(entry["inserted-at"])) ?? [];
  // The sentence about an empty log needs a list that has arrived and is empty. A missing list
  // doesn't count, so a failed first request shows just the error.
  return (
    <>
      {hasFailed && (
        <p role="alert" className="pa2 mv2 br2 f7 bg-error-wash error-ink">
          {text("audit-log/error", "Error fetching audit log. Please try again or contact support")}
        </p>
      )}
      {entries?.map((entry, index) => (
        <Fragment key={entry.id}>
          {days[index] !== days[index - 1] && <h3 className="mt3 mb1 f8 semibold muted">{days[index]}</h3>}
          <Entry entry={entry} />
        </Fragment>
      ))}
      {entries?.length === 0 && !isLoading && (
        <EmptyState
          icon=":sidebar/audit-log"
          title={text("audit-log/empty", "Nothing has been recorded yet.")}
        />
      )}
      {isLoading && <PlainLoadingDots center className="f9 mv3" />}
    </>
  );
}

function AuditLogPanel() {
  const id = useQuery(":topic/draft-id");
  return (
    <div className="flex-g1 overflow-y-auto ph3 pb3">
      {id ? <Log id={id} /> : <PlainLoadingDots center className="f9 mv3" />}
    </div>
  );
}

placeView("audit-log/panel", AuditLogPanel);
