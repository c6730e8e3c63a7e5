// What takes many clicks to reach, done by the events that those clicks end in. Each function runs in the page, so it
// has to do without the others and without imports.

/** By whether the text that a session has typed stays in the script. */
export const deeds = {
  keeping: [
    "replace all",
    "beats from scenes",
    "board template",
    "move beat",
    "drop in contents",
    "unlink beat",
    "number scenes",
    "number dialogue",
    "lock pages",
    "unlock pages",
    "alternate",
    "page break",
    "make dual dialogue",
    "break dual dialogue",
  ],
  removing: ["omit scene", "bring back scene", "remove beat", "remove beat, keep text"],
} as const;

/**
 * Drawn from both lists, so a name that is taken out of them makes its case in doDeed a type
 * error.
 */
export type Deed = (typeof deeds)[keyof typeof deeds][number];

/** The numbers, from 0 to 99, choose what it is done to. */
export async function doDeed([deed, first, second]: readonly [Deed, number, number]): Promise<void> {
  const { system } = window.probe;
  if (!system) return;
  // Reads the state anew at each call, which lets the wait in "replace all" notice when loading
  // ends.
  const state = () => system[":app-state"].value;
  const main = [":document", ":paragraph-order"];
  // The click runs the handler at once, though the button is never put into the page. An error
  // thrown by the dispatch does not reach the caller but becomes an uncaught error of the page,
  // which the player records as a fault.
  const send = (id: string, payload?: object | null) => {
    const button = document.createElement("button");
    // Safe: an event's id and payload, as the builder makes them.
    button.onclick = () => system.dispatch([id, payload ?? null] as never);
    button.click();
  };
  // Spreads 0 to 99 evenly over the items: of three, 33 gives index 0, 34 gives 1 and 99 gives 2.
  // An empty or absent list gives undefined, and most deeds then do nothing.
  const choose = <Item>(items: readonly Item[] = [], which: number): Item | undefined =>
    items[Math.floor((which * items.length) / 100)];

  const { document: text } = state();
  const paragraph = choose(text?.["paragraph-order"], first);
  const [beat, target] = [first, second].map((which) => choose(text?.outline?.beats, which));
  // Only what the page has rendered at the moment, whereas the paragraph above is chosen from the
  // entire order.
  const shown = Array.from(document.querySelectorAll<HTMLElement>("#page-container .paragraph"));
  const headings = shown.filter(({ dataset }) => /^:(scene|heading-\d)$/.test(dataset["kind"] ?? ""));
  switch (deed) {
    case "replace all": {
      // A second number up to 16 chooses the empty replacement, which deletes whatever is found.
      const [found, put] = [
        choose(["the", "a", "lamp", "an hour ago", "t", "e the"], first),
        choose(["", "the", "one", "lamps", "THE END", "a"], second),
      ];
      send(":search/open", { term: found });
      send(":ui/set-value", { setting: ":search/replace-text", value: put });
      send(":search/replace-all");
      // Waits for at most 60 turns of 50 ms, about three seconds, and closes the search even if it
      // is still loading.
      for (let turn = 0; turn < 60 && state().edit?.search?.["loading?"]; turn++)
        await new Promise((resolve) => setTimeout(resolve, 50));
      return send(":search/close");
    }
    case "make dual dialogue":
      return paragraph && send(":dual/create", { "paragraph-id": paragraph, "order-path": main });
    case "break dual dialogue": {
      const dual = shown.find(({ dataset }) => dataset["kind"] === ":dual");
      return dual && send(":dual/break", { "paragraph-id": dual.dataset["paragraphId"], "order-path": main });
    }
    case "beats from scenes":
      return send(":outline.beats/add-missing-scene-beats");
    case "board template":
      return send(":outline.beats/add-template", { template: ":three-act" });
    case "move beat":
      // Second numbers from 91 on, nine in a hundred, set the inbox flag.
      return beat && send(":board/drop-beat", { "from-id": beat, "to-id": target, "inbox?": second > 90 });
    case "drop in contents": {
      const [from, to] = [first, second].map((which) => choose(headings, which)?.dataset["paragraphId"]);
      // Checked before the drag is sent, so that no drag begins without a drop to end it.
      if (!from || !to) return;
      send(":nav-outline/drag", { "paragraph-id": from });
      return send(":nav-outline/drop", { "target-id": to });
    }
    case "unlink beat":
      return beat && send(":outline.beats/disconnect", { "beat-id": beat });
    case "remove beat":
      return beat && send(":outline.beats/remove", { "beat-id": beat });
    case "remove beat, keep text":
      return beat && send(":outline.beats/remove", { "beat-id": beat, "keep-script?": true });
    case "number scenes":
      // Numbers are assigned in 70 of 100 cases and cleared in 30, so later steps often meet
      // numbered scenes.
      return send(first < 70 ? ":scenes/assign-numbers" : ":scenes/clear-numbers");
    case "number dialogue":
      return send(first < 70 ? ":scenes/add-dialog-numbers" : ":scenes/clear-dialog-numbers");
    case "lock pages":
      return send(":production/lock-pages");
    case "unlock pages":
      return send(":production/unlock-pages");
    case "omit scene":
      return paragraph && send(":scenes/omit", { "paragraph-id": paragraph, "order-path": main });
    case "bring back scene": {
      const stash = choose(text?.stash, first);
      return stash && send(":scenes/un-omit", { "stash-id": stash });
    }
    case "alternate":
      return paragraph && send(":alts/create", { "paragraph-id": paragraph });
    case "page break":
      return paragraph && send(":paragraphs/page-break", { "paragraph-id": paragraph });
  }
}
