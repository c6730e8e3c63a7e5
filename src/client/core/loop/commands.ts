import type { Keyword } from "@model/data";
import type { Field, ParagraphId } from "@model/document/rich-text";

/**
 * Every command that the editor of a text field understands, as a function of its arguments:
 *
 *     declare module "./commands" {
 *       interface Commands { ":focus": (position?: number) => void }
 *     }
 */
// biome-ignore lint/suspicious/noEmptyInterface: the writing surface fills it
export interface Commands {}

type CommandId = keyof Commands;
type CommandArguments<Id extends CommandId> = Commands[Id] extends (...args: infer Args) => unknown
  ? Args
  : never;

declare const built: unique symbol;

/** A command with its arguments; only `command` builds one. */
export type Command = readonly [id: Keyword, ...args: unknown[]] & { readonly [built]: true };

export const command = <Id extends CommandId>(id: Id, ...args: CommandArguments<Id>): Command =>
  [id, ...args] as unknown as Command;

/** A command for the mounted editor of one field; the field is `:content` when none is named. */
export type FieldCommand = {
  readonly "paragraph-id": ParagraphId;
  readonly field?: Field;
  readonly command: Command;
};
