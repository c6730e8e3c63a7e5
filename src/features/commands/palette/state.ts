import type { State } from "@client/core/state/state";
import type { PaletteStep } from "@client/shell/palette-steps";

export const PALETTE_FLAG = ":ui.commands/modal";
export const PALETTE_ID = "command-palette";

/** The rows are derived from this whenever they are needed, so they never lag behind the field. */
export type PaletteState = {
  /** As it was typed. */
  readonly query?: string;
  readonly selected?: number;
  readonly step?: PaletteStep | null;
  /** The step's choices are being fetched. */
  readonly "loading?"?: boolean;
  /** The names of the commands that were run last, the newest first. */
  readonly recent?: readonly string[];
};

declare module "@client/core/state/state" {
  interface State {
    readonly commands?: PaletteState;
  }
}

export const paletteQuery = (state: State): string => state.commands?.query?.trim() ?? "";
