// One edits and takes it all back while another one types, with no line between them but lists of messages: so a session
// takes milliseconds. A longer run: SEEDS=5000 npx vitest run src/client/sync/undo-together.test.ts
import "@client/clipboard/copy";
import "@client/clipboard/paste";
import "@client/core/channels/realtime-channel";
import "@client/core/records/remote-data";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import "@client/editing/client";
import { writeWithoutEditor } from "@client/editing/focus/without-editor";
import "@client/selection/client";
import "@client/ui/interface-state";
import { dict, dictById, type Keyword, lookup } from "@model/data";
import { type Document, mainOrder, orderParagraphs, type Paragraph } from "@model/document/paragraph";
import { documentDifference } from "@model/operations/applying/rebuild-document";
import { type Random, randomOf } from "@model/operations/random";
import type { DocumentOperation } from "@model/operations/types";
import { checkOperationLists } from "@service/drafts/check-operations";
import { applied, rebase } from "@service/drafts/rebase";
import { expect, test, vi } from "vitest";
import "./client";
import type { Envelope } from "./outbox";

vi.setConfig({ testTimeout: 120_000 });
vi.useFakeTimers();
vi.stubGlobal("navigator", { platform: "", userAgent: "" });

const script: readonly (readonly [Keyword, string])[] = [
  [":scene", "INT. HALL - DAY"],
  [":action", "Rain ticks on the roof."],
  [":character", "NORA"],
  [":dialogue", "Late again, and the road is gone."],
  [":scene", "EXT. PIER - NIGHT"],
  [":action", "The lamp goes out. Gulls cry."],
  [":action", "Somebody coughs."],
  [":scene", "INT. BOAT - NIGHT"],
  [":action", "Nora rows."],
];

const first: Document = {
  paragraphs: dictById(
    script.map(([kind, t], k): Paragraph => {
      const id = `00000000-0000-4000-8000-${String(k).padStart(12, "0")}`;
      return { id, kind, content: { t }, translations: dict([["fr", { t: `fr ${k}` }]]) };
    }),
  ),
  "paragraph-order": script.map((_, k) => `00000000-0000-4000-8000-${String(k).padStart(12, "0")}`),
};

const topic = [":drafts", "draft"];

class Service {
  document = first;
  readonly windows: Window[] = [];
  private readonly log: (readonly DocumentOperation[])[] = [];

  take(writer: Window, { opss, "base-id": base, "envelope-id": id }: Envelope): void {
    const since = this.log.slice(base);
    const { ordered, late } = rebase(since.flat(), checkOperationLists(opss));
    this.document = applied(this.document, late);
    const [from, before] = [since.flat().length, this.log.length];
    this.log.push(late);
    const head = { topic, "change-id": this.log.length };
    for (const window of this.windows)
      window.inbox.push(
        window === writer
          ? [
              ":backend/ack",
              {
                ...head,
                "envelope-id": id,
                "base-id": base,
                opss: [ordered],
                "ordered-opss": this.log.slice(base),
                "own-place": [from, from + late.length],
              },
            ]
          : [":backend/remote-ops", { ...head, opss: [late], "base-id": before }],
      );
  }
}

class Window {
  readonly inbox: unknown[] = [];
  readonly outbox: Envelope[] = [];
  readonly system = testSystem({
    state: {
      topic,
      document: first,
      outbox: { "base-id": 0 },
      edit: { "base-document": first, "subscribed?": true, "opened?": true },
      "env-info": { app: "kestranepro", channel: { "connected?": true } },
    } as unknown as State,
    run: ["backend"],
    given: {
      ":channel": {
        publish: ([, envelope]: [string, Envelope]) => this.outbox.push(envelope),
        dropCursor() {},
      },
      ":analyzer": { post() {} },
    } as never,
  });

  constructor(private readonly service: Service) {
    service.windows.push(this);
  }

  // Safe: the handlers are those of the product, and the payloads are written right here.
  send = (...sent: readonly [string, unknown?]) => this.system.dispatch([sent[0], sent[1] ?? null] as never);

  press(...keys: readonly string[]): void {
    for (const key of keys) writeWithoutEditor(this.system.system, { key } as KeyboardEvent, undefined);
  }

  deliver(): boolean {
    const envelope = this.outbox.shift();
    if (envelope) this.service.take(this, envelope);
    return Boolean(envelope);
  }

  receive(): boolean {
    const message = this.inbox.shift();
    if (message) this.system.dispatch(message as never);
    return Boolean(message);
  }

  lines = () => orderParagraphs(this.system.state);
}

type Deed = (window: Window, random: Random) => void;

const anyLine = (window: Window, random: Random) => random.pick(window.lines());
const isOld = ({ id }: Paragraph) => Boolean(lookup(first.paragraphs, id));

/** Between words, or at an end. */
function anyOffset({ content }: Paragraph, random: Random): number {
  const t = content?.t ?? "";
  return random.pick([0, t.length, ...[...t.matchAll(/ /g)].map(({ index }) => index)]);
}

function goAnywhere(window: Window, random: Random, lines = window.lines()): void {
  const line = random.pick(lines);
  const place = { "paragraph-id": line.id, "order-path": mainOrder, offset: anyOffset(line, random) };
  window.send(":selection/clear");
  window.send(":focus/set", place);
}

/** From within one line to within another. */
function select(window: Window, random: Random): void {
  const lines = window.lines();
  const from = random.below(lines.length - 1);
  const to = Math.min(lines.length - 1, from + 1 + random.below(3));
  const [start, end] = [from, to].map((at) => ({ line: lines[at]!, offset: anyOffset(lines[at]!, random) }));
  const place = { "order-path": mainOrder };
  window.send(":selection/clear");
  window.send(":selection/start", { ...place, "anchor-id": start!.line.id, offset: start!.offset });
  window.send(":selection/extend", { ...place, "focus-id": end!.line.id, offset: end!.offset });
  window.send(":selection/end");
}

const deeds: readonly Deed[] = [
  (window, random) => {
    goAnywhere(window, random);
    window.press(...random.pick(["×××", "×"]), ...(random.once(2) ? ["Enter", "×"] : []));
  },
  (window, random) => {
    goAnywhere(window, random);
    window.press(random.pick(["Enter", "Backspace", "Delete"]));
  },
  (window, random) => {
    select(window, random);
    window.send(":selection/delete", random.once(2) ? { typed: "×" } : { direction: ":up" });
  },
  (window, random) => {
    select(window, random);
    window.send(":clipboard/copy-paragraphs", { "cut?": true });
    const { text } = window.system.state.edit?.clipboard ?? {};
    const line = anyLine(window, random);
    const selection = { offset: anyOffset(line, random), length: 0 };
    window.send(":paste", { text, "paragraph-id": line.id, "order-path": mainOrder, selection });
  },
  (window, random) => {
    const kind = random.pick([":action", ":dialogue", ":scene"]);
    window.send(":paragraphs/set-kind", { "paragraph-id": anyLine(window, random).id, kind });
  },
];

/** The lines with what belongs to them, without what the two have typed. */
const oldLines = (document: Document) =>
  orderParagraphs({ document }).flatMap(({ kind, content, translations }) => {
    const t = content?.t.replace(/[×•]/g, "");
    return t ? [`${kind} ${t} (${lookup(translations, "fr")?.t})`] : [];
  });

const typedBy = (letter: string, document: Document) =>
  orderParagraphs({ document }).reduce(
    (sum, { content }) => sum + (content?.t.split(letter).length ?? 1) - 1,
    0,
  );

const seeds = Array.from({ length: Number(process.env["SEEDS"] ?? 60) }, (_, k) => k + 1);

test("undoing everything gives each old word back in its place, and leaves what a co-writer types meanwhile", () => {
  for (const seed of seeds) {
    const random = randomOf(seed);
    const service = new Service();
    const [own, other] = [new Window(service), new Window(service)];
    const settle = () => {
      while ([own, other].some((window) => window.deliver() || window.receive()));
    };
    let typed = 0;
    for (let turn = 5 + random.below(25); turn > 0; turn--) {
      const choice = random.below(10);
      if (choice < 2) random.pick(deeds)(own, random);
      else if (choice < 3) own.send(random.pick([":undo", ":undo", ":redo"]));
      else if (choice < 4) {
        // A new line stays whole when its undoing crosses a letter.
        goAnywhere(other, random, other.lines().filter(isOld));
        other.press("•");
        typed++;
      } else random.pick([own, other])[random.pick(["deliver", "receive"] as const)]();
    }
    settle();
    while (own.system.state.edit?.history?.undos?.length) {
      const { undos } = own.system.state.edit.history;
      own.send(":undo");
      if (undos === own.system.state.edit.history.undos) break;
    }
    settle();
    const { document } = service;
    expect([oldLines(document), typedBy("•", document)], `seed ${seed}`).toEqual([oldLines(first), typed]);
    for (const window of [own, other])
      expect(documentDifference(window.system.state.document!, document), `seed ${seed}`).toBeNull();
  }
});

test.each([0, 1])(
  "a line that is begun in the place of a deleted heading has no words of that when a co-writer writes in it (%i)",
  (first) => {
    const service = new Service();
    const [own, other] = [new Window(service), new Window(service)];
    const [heading, below] = own.lines().slice(4);
    const place = { "order-path": mainOrder };
    own.send(":selection/start", { ...place, "anchor-id": heading!.id, offset: 0 });
    own.send(":selection/extend", { ...place, "focus-id": below!.id, offset: 0 });
    own.send(":selection/end");
    own.send(":selection/delete", {});
    own.send(":focus/set", { "paragraph-id": own.lines()[3]!.id, ...place, offset: ":end" });
    own.press("Enter", "×");
    other.send(":focus/set", { "paragraph-id": heading!.id, ...place, offset: ":end" });
    other.press("•");
    const windows = first === 0 ? [own, other] : [other, own];
    while (windows.some((window) => window.deliver() || window.receive()));
    const texts = orderParagraphs(service).map(({ content }) => content?.t);
    expect(texts.slice(4, 6).sort()).toEqual(["EXT. PIER - NIGHT•", "×"]);
  },
);
