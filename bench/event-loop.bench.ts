/*
 * Measures how long one event takes from dispatch through the state to the views that watch it, in
 * a document of 30,000 paragraphs. The bare imports register the parts of the client by being
 * loaded, and the system is then started on a simulated window. Opening the document and setting
 * the watchers come before the measuring, and a counter proves at the end that watchers were
 * reached.
 */
import { dictById } from "@model/data";
import { type Document, mainOrder } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { Window } from "happy-dom";
import "@client/core/loop/dispatch-effects";
import "@client/core/loop/event-loop";
import "@client/core/errors/breadcrumbs";
import "@client/core/loop/event-queue";
import "@client/core/errors/error-tracker";
import "@client/core/loop/path-watchers";
import "@client/core/storage/local-storage";
import "@client/core/views/references";
import "@client/core/views/translation";
import { event, handle } from "@client/core/loop/events";
import { browserPlatform } from "@client/core/start/platform";
import { startSystem } from "@client/core/start/start-system";
import { measure } from "./measure";

/**
 * This merges the two events of the benchmark into the client's own table of types, so `handle`
 * and `event` check their payloads.
 */
declare module "@client/core/loop/events" {
  interface Events {
    ":bench/open": { readonly document: Document };
    ":bench/type": { readonly id: ParagraphId; readonly text: string };
  }
}

const ids = Array.from({ length: 30_000 }, (_, index) => `p${index}` as ParagraphId);
const document: Document = {
  paragraphs: dictById(ids.map((id) => ({ id, kind: ":action", content: { t: "The door opens." } }))),
  "paragraph-order": ids,
};

// A handler changes nothing itself: it returns operations as data, here one that replaces the
// whole document.
handle(":bench/open", (_, payload) => ({
  "reset-ops": [{ p: [":document"], set: payload.document }],
}));
handle(":bench/type", (_, { id, text }) => ({
  "apply-ops": [{ p: [":document", ":paragraphs", id, ":content", ":t"], set: text }],
}));

const window = new Window({ url: "http://localhost/" }) as unknown as globalThis.Window & typeof globalThis;
/**
 * Just the dispatcher and the path watchers are asked for, and the state begins as an empty
 * object.
 */
const system = startSystem(browserPlatform(window), {
  only: [":dispatcher", ":path-watchers"],
  given: { ":app-state": { value: {} } },
});
system[":dispatcher"].open();
system.dispatch(event(":bench/open", { document }));

let redrawn = 0;
/**
 * Read after the opening was dispatched, so the cursors begin with a state that has the
 * paragraphs.
 */
const state = system[":app-state"].value;
for (const id of ids.slice(0, 3_000))
  system[":path-cursors"].of([":document", ":paragraphs", id], state).watch(() => redrawn++);
system[":path-cursors"].of(mainOrder, state).watch(() => redrawn++);

console.log(`  a document of ${ids.length} paragraphs, 3,000 of them watched`);
// The remainder keeps to the 3,000 watched paragraphs, and the number in the text makes each event
// a real change.
measure("one event with a path operation", (index) =>
  system.dispatch(event(":bench/type", { id: ids[index % 3_000]!, text: `The door opens ${index} times.` })),
);
if (redrawn === 0) throw new Error("No view was told of a change, so nothing was measured");
process.exit(); // the page of the benchmark keeps timers
