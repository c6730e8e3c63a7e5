/*
 * Describes a developer menu as plain data, so the list can be built and read without any of its
 * actions taking place. An entry pairs a label with the events it stands for, or with a marker
 * when no event could cause the failure wanted. The events are built once, as the module loads,
 * and the same objects serve however often an entry is chosen. Their handlers live elsewhere and
 * are reached through the event id and payload alone, so a payload here has to keep the shape its
 * handler takes apart.
 */
import { type AppEvent, event } from "@client/core/loop/events";
import { topic } from "@client/core/routes/topics";
import { LINE_DEBUG } from "@client/page/paragraphs/LineDebug";
import { newId } from "@model/data";
import { mainOrder } from "@model/document/paragraph";
import { TOP_PARAGRAPH } from "./PageMarks";

/**
 * `run` has two forms that need telling apart before use: an array holds events, a string is one
 * of the two markers. A new marker has to be added to this union and also answered by whoever
 * reads the list, since it carries no event that could be dispatched.
 */
export type Entry = {
  readonly label: string;
  /** What is dispatched, or where the panel itself fails. */
  readonly run: readonly AppEvent[] | ":crash-view" | ":crash-click";
  /** It changes or may break the open draft, so it asks first. */
  readonly "asks?"?: boolean;
};

/**
 * The rest parameter gathers the events, so a single event still becomes a list of one and readers
 * need no special case. It accepts events alone, which is why the two entries with a marker are
 * written as object literals. `asks?` stays absent rather than false, so test it for truth and
 * don't compare it with false.
 */
const plain = (label: string, ...run: readonly AppEvent[]): Entry => ({ label, run });
/**
 * Like `plain`, with the flag set for the entry as a whole and not for single events. “Double
 * remove” passes two deletions, which gives one entry with a `run` of two events in the order
 * written, typed "x" before typed "y".
 */
const risky = (label: string, ...run: readonly AppEvent[]): Entry => ({ label, run, "asks?": true });
/**
 * Stands between groups of entries. It is null and has no label, so code that walks the list must
 * test for it before reading a property.
 */
const divider = null;

/**
 * One event object shared by four sample buttons: both in the prompt and one in each of the two
 * notifications that have a button. Changing its payload changes them all.
 */
const toSupport = event(":sidebar/toggle-support", {});
const SAMPLE = "Just letting you know that this is a msg.";

/**
 * The order here is the order of the list, with null between groups. Counts in labels are mere
 * text, so change them along with the payload: “Add 500 comments” sends `total-comments` 500,
 * which its handler spreads over ten picks of a paragraph, 50 for each. Arguments are evaluated at
 * load, so `newId()` in “Backend message” runs once and the sample message keeps one id until the
 * module is loaded again. The two nbsp entries send the same event; `fix?` alone sets them apart,
 * and only that one asks first.
 */
export const entries: readonly (Entry | null)[] = [
  plain("Do something", event(":dev/do-something")),
  divider,
  plain("Reset skills", event(":dev/reset-skills")),
  plain("Answer the first questions again", event(":welcome/reset")),
  divider,
  plain("Check nbsp;s", event(":dev.fix/normalize-ps", {})),
  risky("Fix nbsps;s", event(":dev.fix/normalize-ps", { "fix?": true })),
  divider,
  plain("Fetch call sheet template", event(":dev/fetch-call-sheet-template")),
  divider,
  plain("Reset analyzer draft", event(":dev/analyzer-draft")),
  plain("Inspect State", event(":dev/inspect")),
  plain("Download State", event(":dev/download-state")),
  plain("Reset Analyzer state", event(":dev/reset-analyzer-state")),
  plain("Compare Analyzer State", event(":dev/compare-analyzer-state")),
  plain("Compare Backend First P", event(":dev/compare-backend-first-p")),
  plain("Open Console", event(":dev/open-console", {})),
  plain("Highlight top pid", event(":ui/toggle", { flag: TOP_PARAGRAPH })),
  plain("Debug p-lines", event(":ui/toggle", { flag: LINE_DEBUG })),
  plain("Toggle remote subscription logging", event(":dev/toggle-subscription-logging")),
  plain("Toggle fetch request logging", event(":dev/toggle-fetch-logging")),
  divider,
  plain("Reconnect", event(":reconnect")),
  plain("Disconnect soon", event(":dev/disconnect-soon")),
  divider,
  risky("Crash broken op", event(":dev/broken-op")),
  risky("Test sync recovery", event(":dev/test-sync-recovery")),
  plain("Crash loop", event(":dev/crash-loop", { outer: { inner: { data: 5 } } })),
  plain("Crash: put nil on chan", event(":dev/put-nil-on-chan")),
  plain("Crash app loop", event(":dev/crash-app-loop")),
  { label: "Crash view", run: ":crash-view" },
  risky("Crash by remote", event(":dev/crash-by-remote")),
  plain("Crash quill text change", event(":dev/crash-quill-text-change")),
  plain("Crash quill loop", event(":dev/crash-quill-loop")),
  { label: "Crash event-handler", run: ":crash-click" },
  plain("Crash analyzer", event(":dev/crash-analyzer")),
  plain("Crash server", event(":dev/crash-server")),
  risky("Crash persist buffer", event(":dev/crash-persist-buffer")),
  divider,
  plain("Check connection", event(":check-connection")),
  plain("Warn disconnect", event(":backend/warn-disconnect", { "force?": true })),
  risky("Send 1500 ops", event(":dev/send-1500-ops")),
  risky("Gen Ops", event(":dev/start-gen")),
  risky("Make doc inconsistent", event(":dev/make-doc-inconsistent")),
  risky("Make quill inconsistent", event(":dev/make-quill-inconsistent")),
  risky("Send empty opss", event(":dev/publish-empty-opss")),
  risky("Add duplicate p", event(":dev/add-duplicate-paragraph", { "order-path": mainOrder })),
  risky("Scrub newlines", event(":admin/scrub-nls")),
  plain("Error tracker", event(":dev/report-error")),
  risky("Close IndexedDB", event(":dev/close-db")),
  risky("Add 500 comments", event(":dev/add-test-comments", { "total-comments": 500 })),
  risky("Add 100 stashes", event(":dev/add-stashes", { "total-stashes": 100 })),
  plain("Add 200 scripts", event(":dev/add-scripts", { "total-scripts": 200 })),
  plain("Fetch all scripts", event(":dev/fetch-all-scripts")),
  divider,
  risky(
    "Double remove",
    event(":selection/delete", { typed: "x" }),
    event(":selection/delete", { typed: "y" }),
  ),
  divider,
  risky(
    "sync shutdown",
    event(":sync-shutdown-and-report", { context: "db--wip-init-fail", "error-msg": "wip-init-fail" }),
  ),
  plain("Backend force upgrade", event(":backend/force-upgrade", {})),
  plain("Warn macOS 10.15", event(":app/unsupported-os", { kind: ":macos", "old?": true, release: "10.15" })),
  plain(
    "Warn Windows 10",
    event(":app/unsupported-os", { kind: ":windows", "old?": true, release: "10.0.19045" }),
  ),
  plain(
    "Backend message",
    event(":backend/show-message", {
      id: newId(),
      "local-dismiss?": true,
      title: "A sample message",
      message: "Lorem ipsum dolor sit amet.",
      buttons: [{ label: "Great", "primary-button?": true }, { label: "Cancel" }],
    }),
  ),
  plain(
    "Prompt",
    event(":ui.prompt/open", {
      message: SAMPLE,
      buttons: [
        { label: "What up?", event: toSupport },
        { label: "Jump around", event: toSupport },
      ],
    }),
  ),
  plain(
    "Spinner",
    event(":spinner/start", {
      title: "setting it all up!",
      messages: ["hey", "ho", "let's go!"],
      "modal?": true,
      "loop?": true,
    }),
  ),
  plain(
    "Notification",
    event(":notifications/show", {
      message: SAMPLE,
      "disappear-after": 5000,
      "contact-support?": true,
      button: { label: "Jump around", event: toSupport },
    }),
  ),
  plain("Toast", event(":notifications/flash", { message: "All good" })),
  plain("Shortcut hint", event(":notifications/shortcut-hint", { shortcut: ":format/comment" })),
  plain(
    "Notification Error",
    event(":notifications/show", {
      message: "An Error!!!",
      kind: ":error",
      button: { label: "Too bad", event: toSupport },
    }),
  ),
  divider,
  plain("Login", event(":transition", { topic: topic(":login") })),
  plain("Reset session", event(":dev/reset-session")),
];
