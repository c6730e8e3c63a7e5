import { handle } from "@client/core/loop/events";
import { editedScript } from "@client/core/records/script-records";
import type { State } from "@client/core/state/state";
import { entries } from "@model/data";
import { colorOfWriter } from "@model/sharing/writer-colors";

declare module "@client/core/loop/events" {
  interface Events {
    /** Gives the text that each writer added that writer's colour. */
    ":drafts/set-collabs-style": null;
  }
}

const isPlainName = (name: string): boolean => /^[\w-]+$/.test(name);

const rule = (author: string, color: string): string =>
  isPlainName(author) && isPlainName(color)
    ? `.by-${author}{--writer-face:var(--face-${color});--writer-line:var(--collab-${color})}`
    : "";

/** The colour of each writer's changes. What has no writer's name on it is of the script's "owner". */
export function writerColors(state: State): readonly (readonly [author: string, color: string])[] {
  const creator = editedScript(state)?.["created-by"];
  return [...entries(state.edit?.collabs?.["by-account"])].flatMap(([account, { info }]) =>
    (account === creator ? [account, "owner"] : [account]).map(
      (author) => [author, info?.color ?? colorOfWriter(account)] as const,
    ),
  );
}

handle(":drafts/set-collabs-style", ({ state }) => {
  const rules = writerColors(state).map(([author, color]) => rule(author, color));
  const write = (style: HTMLElement) => {
    style.textContent = rules.join("\n");
  };
  return { dom: [{ id: "collab-style", "with-element": write }] };
});
