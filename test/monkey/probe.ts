// These functions run in the page, so each has to do without the others and without imports.

import type { System } from "@client/core/loop/components";
import type { Point } from "./steps";

declare global {
  interface Window {
    probe: {
      system?: System;
      /** How long each message and each answer is on its way, in milliseconds. */
      lag: number;
      readonly sockets: WebSocket[];
      /** Letters whose keys are held for a field, or that have gone nowhere. */
      untyped: number;
      /** The last press was meant for a text, which something has moved away from under it. */
      hasMissed: boolean;
    };
  }
}

/** Runs before the client. Its warnings, which no writer sees, become errors in the console. */
export function installProbe(): void {
  const probe: Window["probe"] = { lag: 0, sockets: [], untyped: 0, hasMissed: false };
  window.probe = probe;

  const onItsWay = () => probe.lag > 0 && new Promise((resolve) => setTimeout(resolve, probe.lag));
  const fetchAtOnce = window.fetch;
  window.fetch = async (...request) => {
    const answer = await fetchAtOnce.apply(window, request);
    await onItsWay();
    return answer;
  };

  window.WebSocket = class extends WebSocket {
    private sent = Promise.resolve();
    private received = Promise.resolve();
    constructor(address: string | URL, protocols?: string | string[]) {
      super(address, protocols);
      probe.sockets.push(this);
    }
    override send(data: string): void {
      const due = onItsWay();
      this.sent = this.sent.then(async () => {
        await due;
        if (this.readyState === this.OPEN) super.send(data);
      });
    }
    override set onmessage(take: WebSocket["onmessage"]) {
      super.onmessage = (message) => {
        const due = onItsWay();
        this.received = this.received.then(async () => {
          await due;
          if (this.readyState === this.OPEN) take?.call(this, message);
        });
      };
    }
  };

  const trail = () =>
    probe.system?.[":editor.system/!breadcrumbs"]
      .events()
      .slice(-16)
      .map((event) => JSON.stringify(event).slice(0, 300))
      .join("\n");

  let editor: Window["editor"];
  const watched = (start: () => System) => () => {
    const system = start();
    const tracker = system[":editor.system/error-tracker"];
    const { report } = tracker;
    tracker.report = (error, data, severity) => {
      const details = JSON.stringify({ ...Object(error).data, ...data })?.slice(0, 1500);
      console.error(
        `Reported: ${Object(error).stack ?? error} ${Object(error).cause ?? ""}\n${details}\n${trail()}`,
      );
      report(error, data, severity);
    };
    const breadcrumbs = system[":editor.system/!breadcrumbs"];
    const { add } = breadcrumbs;
    breadcrumbs.add = (event) => {
      add(event);
      const told = JSON.stringify(event);
      const deletes = event[0] === ":change-content" && /"d":"[^"]*[\u4e00-\u9fff]/.test(told);
      if ((deletes || event[0] === ":selection/delete") && !told.includes("remote?"))
        console.debug(`Deleted: ${trail()}`);
    };
    probe.system = system;
    return system;
  };
  Object.defineProperty(window, "editor", {
    get: () => editor,
    set: ({ core }: NonNullable<Window["editor"]>) => {
      editor = { core: { ...core, start: watched(core.start) } };
    },
  });

  const isTyped = (key: string) =>
    document.body.textContent.includes(key) ||
    JSON.stringify(probe.system?.[":app-state"].value.document)?.includes(key);
  addEventListener(
    "keyup",
    ({ key }) => {
      if (!/[\u4e00-\u9fff]/.test(key) || isTyped(key)) return;
      if (document.activeElement?.closest("[aria-modal]")) return; // a question waits for its answer
      const holder = document.activeElement?.cloneNode() as Element | undefined; // as the original is
      // Keys may be held for a field for some seconds, and the letter may soon be gone again.
      const end = performance.now() + 5000;
      probe.untyped += 1;
      const look = () => {
        // A co-writer may have removed the paragraph while the key was down.
        const events = probe.system?.[":editor.system/!breadcrumbs"].events();
        const isThere = isTyped(key) || events?.some((each) => JSON.stringify(each).includes(key));
        if (!isThere && performance.now() < end) return void setTimeout(look, 100);
        probe.untyped -= 1;
        if (!isThere) console.error(`Not typed: ${key} in ${holder?.outerHTML}\n${trail()}`);
      };
      look();
    },
    true,
  );

  addEventListener(
    "mousedown",
    // Safe: a mouse presses elements only.
    ({ target }) => (probe.hasMissed = !(target as Element).closest("[data-text-of]")),
    true,
  );

  // Letters that a completion may repeat.
  addEventListener(
    "keydown",
    ({ key }) => {
      const offers = key === "Enter" || key === "Tab" ? document.querySelectorAll("[role=option]") : [];
      for (const offer of offers) console.debug(`Offered: ${offer.textContent}`);
    },
    true,
  );
}

/** The place in the window, among the fields that nothing covers. */
export function locate([index, x, y]: Point): readonly [x: number, y: number] | undefined {
  const places = Array.from(
    document.querySelectorAll(":is(#page-container, .stash-editor) [data-text-of]"),
  ).flatMap((field) => {
    const { left, top, width, height } = field.getBoundingClientRect();
    const down = top + 2 + ((height - 4) * y) / 100;
    if (down <= 60 || down >= innerHeight - 90) return [];
    // Notices may cover the end of the lines.
    const across = [x, x / 2].map((share) => left + 1 + ((width - 2) * share) / 100);
    const free = across.find((at) => field.contains(document.elementFromPoint(at, down)));
    return free === undefined ? [] : [[free, down] as const];
  });
  return places[Math.floor((index * places.length) / 100)];
}

/** The middle of one of the elements that nothing covers. */
export function locateElement([selector, index]: readonly [string, number]) {
  const places = Array.from(document.querySelectorAll(selector)).flatMap((element) => {
    const { left, top, width, height } = element.getBoundingClientRect();
    const place = [left + width / 2, top + height / 2] as const;
    return element.contains(document.elementFromPoint(...place)) ? [place] : [];
  });
  return places[Math.floor((index * places.length) / 100)];
}

/** What the window shows and knows. */
export function look() {
  const state = window.probe.system?.[":app-state"].value;
  const all = (selector: string) => Array.from(document.querySelectorAll<HTMLElement>(selector));
  const fields = all(":is(#page-container, .stash-editor) [data-text-of]");
  const textOf = (field: HTMLElement) => {
    // Safe: the copy of an element is one.
    const copy = field.cloneNode(true) as HTMLElement;
    for (const inset of copy.querySelectorAll("[class*=inset-]")) inset.remove();
    return copy.textContent;
  };
  const isInView = (element: HTMLElement) => {
    const { top, bottom } = element.getBoundingClientRect();
    return Math.min(bottom, innerHeight) - Math.max(top, 0) > 200;
  };
  return {
    path: location.pathname,
    alarm: all(".crash-screen, .interruption")[0]?.textContent,
    // A phone's writing bar covers the mark, and only warns.
    isSaved: all("#connection-status.is-ok, .is-formats:not(:has(.sync-warning))").length > 0,
    untyped: window.probe.untyped,
    isBlank: all("#page-container .page-space").some(isInView),
    order: state?.document?.["paragraph-order"] ?? [],
    drawn: all("#page-container .paragraph").map(({ dataset }) => [dataset["paragraphId"], dataset["kind"]]),
    fields: fields.map((field) => [field.dataset["textOf"], field.dataset["field"], textOf(field)] as const),
    undos: state?.edit?.history?.undos?.length ?? 0,
  };
}
