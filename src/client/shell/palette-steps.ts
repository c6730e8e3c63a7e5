// A step is a second list in the palette, from which the object of a command is chosen.
import { type AppEvent, event, type HandlerContext } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import type { Text } from "@client/core/views/translation";
import type { Keyword } from "@model/data";

/** Plain data, since the state holds it; the name tells what it lists. */
export type PaletteStep = {
  readonly name: Keyword;
  readonly label: string;
  readonly placeholder?: string;
  readonly params?: unknown;
};

export type StepWords = { readonly label: string; readonly placeholder: string };

/** In the writer's language what the tables of commands say in English. */
export const stepWords = (text: Text, { label, placeholder }: StepWords): StepWords => ({
  label: text(`commands/${label}`, label),
  placeholder: text(`commands/${placeholder}`, placeholder),
});

type StepChoice = { readonly label: string; readonly icon?: Keyword; readonly event: AppEvent };

type StepList = {
  readonly choices: (
    context: Pick<HandlerContext, "state" | "text">,
    params: unknown,
  ) => readonly StepChoice[];
  /** The choices follow from what is typed, and aren't searched for it again. */
  readonly isSearched?: true;
  readonly isLoading?: (state: State) => boolean;
};

const lists = new Map<Keyword, StepList>();

export function definePaletteStep(name: Keyword, list: StepList): void {
  lists.set(name, list);
}

export const stepListOf = ({ name }: PaletteStep): StepList | undefined => lists.get(name);

/** Opens the palette on a step, with a text in its field if one is given. */
export const openStep = (step: PaletteStep, typed?: string): AppEvent =>
  event(":commands.palette/open", { step, "input-string": typed });
