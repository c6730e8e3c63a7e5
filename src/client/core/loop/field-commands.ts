import { print } from "@model/data";
import type { Field, ParagraphId } from "@model/document/rich-text";
import type { Command, FieldCommand } from "./commands";
import { component, kept } from "./components";
import { effect } from "./effects";

type Run = (command: Command) => void;

/**
 * Brings commands to the mounted editors of text fields. A mounted one runs its command at once: the letter
 * that is typed next must find the caret where the command put it.
 */
export interface FieldCommands {
  send(command: FieldCommand): void;
  /** The editor of a field is there. Returns the function for when it goes. */
  mount(paragraphId: ParagraphId, field: Field | undefined, run: Run): () => void;
}

declare module "./components" {
  interface Components {
    readonly ":paragraph-command-pub": FieldCommands;
  }
}

declare module "./effects" {
  interface Effects {
    /** Commands to the editors of text fields, in their order; empty ones are skipped. */
    readonly "send-commands"?: readonly (FieldCommand | null | undefined)[];
    readonly "paragraph-command"?: FieldCommand | null;
  }
}

/** How long a command waits for an editor that the same event brings to the page. */
const MOUNT_MS = 100;

/** An editor that mounts later starts from the state, which has these changes already. */
const bringsText = ([id]: Command): boolean => id === ":quill/change-text" || id === ":quill/reset";

const placesCaret = ([id]: Command): boolean => id === ":quill/focus" || id === ":richtext/focus";

const keyOf = (paragraphId: ParagraphId, field: Field | undefined): string =>
  `${paragraphId} ${print(field ?? ":content")}`;

export function openFieldCommands(wait: (then: () => void, milliseconds: number) => void): FieldCommands {
  const editors = new Map<string, Run[]>();
  let waiting: { readonly key: string; readonly command: Command }[] = [];
  return {
    send(sent) {
      const key = keyOf(sent["paragraph-id"], sent.field);
      const mounted = editors.get(key);
      if (mounted?.length) {
        for (const run of [...mounted]) run(sent.command);
        return;
      }
      if (bringsText(sent.command)) {
        // The state's caret has moved with the text, and a waiting command would put it back.
        waiting = waiting.filter((entry) => entry.key !== key || !placesCaret(entry.command));
        return;
      }
      const entry = { key, command: sent.command };
      waiting = [...waiting, entry];
      wait(() => {
        waiting = waiting.filter((other) => other !== entry);
      }, MOUNT_MS);
    },
    mount(paragraphId, field, run) {
      const key = keyOf(paragraphId, field);
      editors.set(key, [...(editors.get(key) ?? []), run]);
      const due = waiting.filter((entry) => entry.key === key);
      waiting = waiting.filter((entry) => entry.key !== key);
      for (const { command } of due) run(command);
      return () => {
        const left = (editors.get(key) ?? []).filter((other) => other !== run);
        if (left.length === 0) editors.delete(key);
        else editors.set(key, left);
      };
    },
  };
}

component(":paragraph-command-pub", {
  start: (_, { window }) => openFieldCommands((then, milliseconds) => window.setTimeout(then, milliseconds)),
  resume: kept,
});

effect("send-commands", (commands, system) => {
  for (const command of commands) if (command) system[":paragraph-command-pub"].send(command);
});
effect("paragraph-command", (command, system) => system[":paragraph-command-pub"].send(command));
