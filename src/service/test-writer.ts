import { randomUUID } from "node:crypto";
import { type Dict, lookup, type Path } from "@model/data";
import type { Document } from "@model/document/paragraph";
import { applied } from "@model/operations/applying/rebuild-document";
import type { DocumentOperation } from "@model/operations/types";
import { rebase } from "./drafts/rebase";
import type { TestClient } from "./test-client";

type Operations = readonly DocumentOperation[];
type Envelope = {
  readonly "envelope-id": string;
  readonly "base-id": number;
  readonly opss: readonly Operations[];
};

/**
 * The least client that writes in a draft: one envelope on its way, the rest waits, and after every line that
 * was cut the last envelope is sent again.
 */
export class TestWriter {
  private base: Document | undefined;
  private baseId = 0;
  private inFlight: Envelope | undefined;
  private buffer: Operations = [];
  private isJoined = false;
  private readonly topic: readonly [string, string];
  /** What can't happen while all is well. */
  readonly problems: string[] = [];

  constructor(
    readonly client: TestClient,
    readonly draft: string,
  ) {
    this.topic = [":drafts", draft];
    client.onMessage = ([id, payload]) => {
      switch (id) {
        case ":backend/connected":
          return this.base ? this.rejoin() : this.open();
        case ":backend/disconnected":
          this.isJoined = false;
          return;
        case ":backend/opened": {
          const records = payload["data"] as Dict<Path, unknown>;
          this.base = (lookup(records, this.topic) as { document: Document }).document;
          this.baseId = payload["change-id"] as number;
          return this.rejoin();
        }
        case ":backend/subscribed":
          this.isJoined = true;
          this.advance((payload["opss"] as Operations[]).flat(), payload["change-id"] as number);
          return this.publish();
        case ":backend/remote-ops":
          if (this.inFlight || this.buffer.length > 0 || payload["base-id"] !== this.baseId) return;
          return this.advance((payload["opss"] as Operations[]).flat(), payload["change-id"] as number);
        case ":backend/ack":
          return this.acknowledged(payload);
        case ":backend/crashed":
        case ":backend/request-fork":
          this.problems.push(`${id} ${payload["crash-reason"] ?? ""}`);
      }
    };
  }

  /** What stands on the writer's screen; nothing before the draft has come. */
  get document(): Document | undefined {
    const sent = this.inFlight?.opss.flat() ?? [];
    return this.base && applied(this.base, [...sent, ...this.buffer]);
  }

  get isSettled(): boolean {
    return this.isJoined && !this.inFlight && this.buffer.length === 0;
  }

  get changeId(): number {
    return this.baseId;
  }

  write(...operations: Operations): void {
    this.buffer = [...this.buffer, ...operations];
    this.publish();
  }

  private open(): void {
    this.client.send(":editor/open", { topic: this.topic, "open-id": randomUUID() });
  }

  private rejoin(): void {
    if (!this.inFlight && this.buffer.length === 0) {
      this.client.send(":editor/join", { topic: this.topic, "base-id": this.baseId });
      return;
    }
    this.inFlight ??= this.nextEnvelope();
    this.client.send(":editor/opss", { ...this.inFlight, topic: this.topic, "join?": true });
  }

  private nextEnvelope(): Envelope {
    const opss = [this.buffer];
    this.buffer = [];
    return { "envelope-id": randomUUID(), "base-id": this.baseId, opss };
  }

  private publish(): void {
    if (!this.isJoined || this.inFlight || this.buffer.length === 0) return;
    this.inFlight = this.nextEnvelope();
    this.client.send(":editor/opss", { ...this.inFlight, topic: this.topic });
  }

  private advance(operations: Operations, changeId: number): void {
    this.base = applied(this.base!, operations);
    this.baseId = changeId;
  }

  private acknowledged(payload: Readonly<Record<string, unknown>>): void {
    if (payload["envelope-id"] !== this.inFlight?.["envelope-id"]) return;
    const missed = (payload["opss"] as Operations[]).flat();
    this.inFlight = undefined;
    this.buffer = rebase(missed, this.buffer).late;
    this.advance((payload["ordered-opss"] as Operations[]).flat(), payload["change-id"] as number);
    if (payload["joined?"]) this.isJoined = true;
    this.publish();
  }
}
