import { handle } from "@client/core/loop/events";
import { editedScript } from "@client/core/records/script-records";
import { entries } from "@model/data";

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

handle(":drafts/set-collabs-style", ({ state }) => {
  const creator = editedScript(state)?.["created-by"];
  const rules = [...entries(state.edit?.collabs?.["by-account"])].flatMap(([account, { info }]) =>
    (account === creator ? [account, "owner"] : [account]).map((author) =>
      rule(author, info?.color ?? "blue"),
    ),
  );
  const write = (style: HTMLElement) => {
    style.textContent = rules.join("\n");
  };
  return { dom: [{ id: "collab-style", "with-element": write }] };
});
