import { stripVTControlCharacters } from "node:util";
import type { Flavour } from "../../../scripts/flavours.js";

/** One case of a table. What it tells is wrong; before a colon stands the kind of fault. */
export type Case<Stage> = {
  readonly name: string;
  readonly run: (stage: Stage) => Promise<string | undefined>;
};

/** Whether a row of a table is about this application. */
export const isHere =
  (flavour: Flavour) =>
  (row: { readonly flavour?: Flavour }): boolean =>
    (row.flavour ?? flavour) === flavour;

/** With what the browser was waiting for, which its log tells. */
function short(fault: unknown): string {
  const [first = "", ...log] = stripVTControlCharacters(String(fault)).split("\n");
  const awaited = log.find((line) => line.includes("waiting for"))?.trim();
  return [first, awaited].filter(Boolean).join(" ").slice(0, 400);
}

/** What stays open from case to case. */
export type Open = { begin?(): void; close(): Promise<void> };

/** Takes cases until none is left. */
export async function runCases<Stage extends Open>(
  open: () => Promise<Stage>,
  left: Case<Stage>[],
  tell: (name: string, fault: string | undefined) => void,
): Promise<void> {
  let stage: Stage | undefined;
  for (let next = left.shift(); next; next = left.shift()) {
    let fault: string | undefined;
    try {
      stage ??= await open();
      stage.begin?.();
      fault = await next.run(stage);
    } catch (error) {
      fault = short(error);
      // A window that is stuck would fail all that follow.
      await stage?.close();
      stage = undefined;
    }
    tell(next.name, fault && short(fault));
  }
  await stage?.close();
}
