/*
 * Takes the client's commands inside the worker and passes each to its entry in one table of
 * handlers. Between commands it holds the open draft, the way to cancel the latest search, and the
 * series bible. A load creates the `OpenDraft` or goes on with the present one; edits, further
 * orders and requests for notes are then handed to that object. Answers go back as events through
 * `post`.
 */
import type { WorkerMessage } from "@client/core/channels/worker-channel";
import { type AppEvent, event } from "@client/core/loop/events";
import { InvariantError, nameOf } from "@model/data";
import type { Document } from "@model/document/paragraph";
import { documentDifference } from "@model/operations/applying/rebuild-document";
import type { Commands } from "../messages";
import { OpenDraft } from "./open-draft";
import { loadScheduleCode } from "./schedule-code";
import { runSearch } from "./search-run";

/**
 * Mapped over `Commands`, so a topic that another module merges into that interface needs a
 * handler here before this compiles.
 */
type Handlers = { readonly [Topic in keyof Commands]: (payload: Commands[Topic]) => void };

const notLoaded = {
  kind: ":error",
  message: "Could not load the app. Please reload to continue.",
  "text-key": "analyzer/not-loaded",
} as const;

/** Takes the client's commands one by one. Until a draft is loaded, those that need one do nothing. */
export class Analyzer {
  private draft: OpenDraft | undefined;
  private cancelSearch: (() => void) | undefined;
  /**
   * Held outside the draft, since the client sends it ahead of the load and it has to outlast a
   * change of draft.
   */
  private bible: Document | undefined;

  constructor(
    private readonly app: string,
    private readonly post: (answer: AppEvent) => void,
  ) {}

  private readonly handlers: Handlers = {
    ":analyzer/load-draft": (load) => {
      // Read before the draft is replaced, so that the new one can be given the orders that the
      // old one held beside its main order.
      const others = this.draft?.otherOrders ?? [];
      // A load with `no-clean?` continues with the present draft; if there is none yet, one is
      // created all the same.
      if (!this.draft || !load["no-clean?"]) {
        this.stop();
        // The bible is passed as a function, so the draft sees a later one without being made
        // anew.
        this.draft = new OpenDraft({ app: this.app, post: this.post, bible: () => this.bible }, load);
      }
      this.draft.load(load, others);
    },
    ":analyzer/init-order-path": (order) => this.draft?.initOrder(order["order-path"], order["editor-info"]),
    ":analyzer/ops": (operations) => this.draft?.apply(operations, { isRemote: false }),
    ":analyzer/remote-ops": (operations) => this.draft?.apply(operations, { isRemote: true }),
    ":analyzer/re-run-paragraph": ({ "paragraph-id": id }) => this.draft?.measure(id, false),
    ":analyzer/update-doc-infos": (infos) => {
      if (this.draft) this.draft.copy = { ...this.draft.copy, "doc-infos": infos["doc-infos"] };
    },
    ":analyzer/merge-to-document-state": ({ "temp-scene-numbers?": isShown }) => {
      // A missing flag leaves the numbers as they are, while false turns them off.
      if (isShown !== undefined) this.draft?.showTempNumbers(Boolean(isShown));
    },
    ":analyzer/bible": ({ bible }) => {
      this.bible = bible?.document ?? undefined;
      this.draft?.notesLane.request();
    },
    ":analyzer/load-schedule-code": () =>
      void loadScheduleCode().then(
        () => this.draft?.scheduleCodeCame(),
        () => this.post(event(":notifications/show", notLoaded)),
      ),
    ":analyzer.search/start": (request) => {
      // One search runs at a time: a new request ends the one before it.
      this.cancelSearch?.();
      // With no draft the search still runs, over an empty copy.
      const { copy = {}, isComparison = false } = this.draft ?? {};
      this.cancelSearch = runSearch(request, copy, this.app, this.post, isComparison);
    },
    ":analyzer.search/cancel": () => this.cancelSearch?.(),
    ":analyzer.notes/refs": () => this.draft?.notesLane.request(),
    ":analyzer.cheat/calculate": ({ target }) => {
      if (this.draft) this.post(event(":analyzer.cheat/result", this.draft.layoutTweak(Number(target))));
    },
    ":analyzer.dev/compare": (document) => {
      const copy = this.draft?.copy.document;
      if (copy)
        this.post(event(":analyzer.dev/compared", { difference: documentDifference(copy, document) }));
    },
    ":analyzer.dev/crash": () => {
      throw new InvariantError("The analyzer was told to fail");
    },
  };

  take([topic, payload]: WorkerMessage): void {
    // Checks own keys, so that an inherited name such as `toString` is refused like any unknown
    // topic.
    if (!Object.hasOwn(this.handlers, topic))
      throw new InvariantError(`No matching clause: ${nameOf(topic)}`);
    // Safe: the client sends each topic with the payload that `Commands` names.
    this.handlers[topic as keyof Commands](payload as never);
  }

  /** Ends all work that is waiting. */
  stop(): void {
    // The draft stays in its field after this; a load that needs a new one calls this first and
    // then overwrites it.
    this.draft?.stop();
    this.cancelSearch?.();
  }
}
