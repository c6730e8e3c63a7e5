import { equal, getIn, InvariantError, print } from "@model/data";
import { isDevelopment } from "@model/product/build";
import { log } from "../errors/log";
import type { Components } from "../loop/components";
import { event } from "../loop/events";
import { awaitsLateCode } from "../loop/late-code";
import type { Platform } from "../start/platform";
import { type Question, type RemoteSpec, specOf } from "./queries";
import { Derived, PathTree, type Reference } from "./references";

export type SubscribeOptions = {
  /** Only what is there already. */
  readonly "no-fetch?"?: boolean;
  /** Ask the service only while nothing was ever fetched. */
  readonly "local-first?"?: boolean;
  /** Laid over the request for the data. */
  readonly request?: { readonly [option: string]: unknown };
};

/** Views drawn together ask for the same data within this time; one request serves them all. */
const TOGETHER_MS = 64;

type Parts = Pick<Components, ":app-state" | ":path-cursors" | ":derived-queries" | ":dispatcher">;

/** For a question that has no answer yet. */
export const nothing: Reference = { get: () => undefined, watch: () => () => {} };

/** Turns questions into references that all views share. */
export class Subscriptions {
  private readonly askedAt = new PathTree<number>();

  constructor(
    private readonly parts: Parts,
    private readonly platform: Pick<Platform, "now">,
  ) {}

  subscribe(question: Question, options: SubscribeOptions = {}, chain: readonly Question[] = []): Reference {
    const derived = this.parts[":derived-queries"].at(question);
    if (derived.value) return derived.value;
    const [id, ...args] = question;
    const spec = specOf(id)?.(...(args as never[]));
    if (!spec) {
      if (!awaitsLateCode()) this.warn(question, [...chain, question], options);
      return nothing;
    }
    if (Array.isArray(spec)) return this.at(spec);
    if ("server-only" in spec) throw new InvariantError(`cannot subscribe from view${print(question)}`);
    if ("remote" in spec) return this.remote(question, spec, options);
    if ("inputs" in spec) {
      const inputs = spec.inputs.map((input) => this.subscribe(input, {}, [...chain, question]));
      const isSame = spec["check-equals?"] ? equal : Object.is;
      const derive = spec.derive as (...answers: unknown[]) => unknown;
      const { unwatched } = this.parts[":path-cursors"];
      derived.value = new Derived(inputs, derive, isSame, derived, unwatched);
      return derived.value;
    }
    log.error("editor.state.queries", "Invalid subscription", question, spec);
    return nothing;
  }

  private at(path: RemoteSpec["path"]): Reference {
    return this.parts[":path-cursors"].of(path, this.parts[":app-state"].value);
  }

  private remote(question: Question, spec: RemoteSpec, options: SubscribeOptions): Reference {
    const reference = this.at(spec.path);
    const isThere = getIn(reference.get(), [":remote/fetched-at"]) !== undefined;
    if (options["no-fetch?"] || (options["local-first?"] && isThere)) return reference;
    if (isDevelopment) this.check(question);
    if (getIn(this.parts[":app-state"].value, [":desk/state", ":debug/log-subscriptions?"]))
      log.info("editor.state.queries", "Remote subscription", question);
    const asked = this.askedAt.at(question);
    const now = this.platform.now();
    // An answer draws its views again, which must not ask for the next one: data without a lifetime would be
    // fetched without end.
    const answeredAt = Number(getIn(reference.get(), [":remote/last-fetched-at"]) ?? 0);
    if (asked.value === undefined || now - Math.max(asked.value, answeredAt) > TOGETHER_MS) {
      asked.value = now;
      const request = { ...spec, route: question, ...options.request };
      // The view is being drawn: the state must not change under it.
      this.parts[":dispatcher"].dispatchLater(event(":remote/fetch", request));
    }
    return reference;
  }

  private check(question: Question): void {
    if (question.length > 1 && (question[1] === null || question[1] === undefined))
      log.error("editor.state.queries", "Remote subscription to NIL id", question);
  }

  private warn(question: Question, chain: readonly Question[], options: SubscribeOptions): void {
    this.parts[":dispatcher"].dispatchLater(
      event(":track-warning", {
        "error-msg": "invalid-route->query",
        "query-chain": chain,
        route: question,
        opts: options,
      }),
    );
  }
}
