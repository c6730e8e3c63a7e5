import type { Effects } from "@client/core/loop/effects";
import { type AppEvent, event } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import type { TemplateInfo, TemplateList, TemplateSave } from "@model/call-sheets/records";
import type { Tree } from "@model/call-sheets/tree";
import type { Dict } from "@model/data";
import type { DraftId } from "@model/document/paragraph";
import type { Field, ParagraphId } from "@model/document/rich-text";
import type { PathOperation } from "@model/operations/types";
import type { NewTemplateRequest } from "./editor/template-events";

export type EditorTab = ":days" | ":template";

/** What undoing puts back, and what stood there instead: a layout, or a value of the schedule. */
export type Step =
  | { readonly tree: Tree; readonly replaces: Tree }
  | {
      readonly "item-id": ParagraphId;
      readonly field: Field;
      readonly value: unknown;
      readonly replaces: unknown;
    };

/** The layout on the page. */
export type Layout = {
  readonly "template-id": string;
  readonly tree: Tree;
  /** The tree without the changes that are in no save yet. */
  readonly saved: Tree;
  /** The stored version that the tree comes from. */
  readonly version: number;
  /** The saves that the tree has been through since. */
  readonly follows: readonly string[];
  /** It has changes that are in no save yet. */
  readonly "changed?"?: boolean;
  /** The built-in tree stands in for one that can't be read, or fetched. */
  readonly "stand-in"?: ":unreadable" | ":unavailable";
};

export type Editor = {
  /** New with every opening of a day or tab, so that late ticks and answers are told apart. */
  readonly "load-id": string;
  readonly "draft-id": DraftId;
  readonly "account-id": string;
  readonly tab: EditorTab;
  readonly "oneliner?": boolean;
  /** It is remembered while the templates show. */
  readonly "day-id": ParagraphId | undefined;
  /** By the strips of a version that was updated under the sheet, those from before: their rows stay the same ones. */
  readonly "first-strips"?: Dict<ParagraphId, ParagraphId>;
  /** The template that was picked or just made. */
  readonly "chosen-id"?: string;
  /** Missing while it is fetched. */
  readonly layout?: Layout;
  readonly "editable?"?: boolean;
  /** The request for a new template that waits for its answer. */
  readonly creating?: NewTemplateRequest;
  /** A save was refused, or has had no answer for a while. */
  readonly "unsaved?"?: boolean;
  readonly "selected-id"?: string;
  readonly undos: readonly Step[];
  readonly redos: readonly Step[];
  /** The field whose typing the newest step holds. */
  readonly "typing-in"?: string;
};

export type UnsentSave = TemplateSave & {
  readonly "draft-id": DraftId;
  readonly "account-id": string;
  /** The service may have it already. */
  readonly "sent?"?: boolean;
  /** Its writer knows that the service refuses it. */
  readonly "told?"?: boolean;
};

/** While it is fetched there is only the loader's bookkeeping. */
export type KnownTemplate = Partial<TemplateInfo> & { readonly "gone?"?: boolean };

declare module "@client/core/state/state" {
  interface State {
    /** Not part of the open draft's state: leaving the draft must find the changes and save them. */
    readonly "call-sheet"?: Editor | null;
    /** By their ids. */
    readonly "unsent-layouts"?: Dict<string, UnsentSave>;
    readonly "schedule.call-sheet/info"?: Dict<string, KnownTemplate>;
    readonly "schedule.call-sheet/script-templates"?: Dict<string, Partial<TemplateList>>;
  }
}

export const editorOf = (state: State): Editor | undefined => state["call-sheet"] ?? undefined;

const editorOps = (changes: Partial<Editor>): readonly PathOperation[] =>
  Object.entries(changes).map(([name, set]) =>
    set === undefined ? { p: [":call-sheet"], unset: `:${name}` } : { p: [":call-sheet", `:${name}`], set },
  );

export const changingEditor = (changes: Partial<Editor>): Effects => ({ "apply-ops": editorOps(changes) });

/** The day whose sheet is on the page. */
export const shownDayId = (editor: Editor | null | undefined): ParagraphId | undefined =>
  editor?.tab === ":days" && !editor["oneliner?"] ? editor["day-id"] : undefined;

export const warning = (message: string, milliseconds = 6000): AppEvent =>
  event(":notifications/show", { kind: ":warn", message, "disappear-after": milliseconds });

export const failure = (message: string, more?: { readonly "contact-support?": boolean }): AppEvent =>
  event(":notifications/show", { kind: ":error", message, ...more });
