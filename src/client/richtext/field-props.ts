import type { KeyDescriptor } from "@client/core/window/pressed-key";
import type { Keyword } from "@model/data";
import type { CaseLanguage } from "@model/document/case-language";
import type { DocumentFormat } from "@model/document/document-format";
import type { PageEntry } from "@model/document/lines/paginate-paragraph";
import type { OrderPath, Paragraph } from "@model/document/paragraph";
import type { Field, Marks, ParagraphId, RichText } from "@model/document/rich-text";
import type { ScriptLanguage } from "@model/document/script-words";
import type { TextChange } from "@model/operations/types";
import type { Slice } from "prosemirror-model";
import type { EditorView } from "prosemirror-view";
import type { ReactNode } from "react";
import type { FieldSelection } from "./commands";
import type { EditDecorations } from "./editor/edit-decorations";

/** What a field shows, the same for `StaticText` and `RichTextField`. */
export type TextProps = {
  /** The stored value as it is; decorations come beside it, not as its marks. */
  readonly content: RichText;
  /** With the field it names the text box for carets and pointers, see `text-offsets.ts`. */
  readonly paragraphId?: ParagraphId;
  /** `:content` when missing. */
  readonly field?: Field;
  readonly decorations?: EditDecorations;
  /** The paragraph's page breaks. One at offset 0 stands before the paragraph and isn't drawn here. */
  readonly pages?: readonly PageEntry[];
  /** The seam between two pages; without it no breaks are drawn. */
  readonly renderPageBreak?: (entry: PageEntry) => ReactNode;
  /** Shows while the text is empty. */
  readonly placeholder?: string;
  /** What a screen reader calls the editor. */
  readonly label?: string;
};

export type SelectionInfo = {
  readonly offset: number;
  readonly length: number;
  readonly "full?": boolean;
  /** What all of the selected text carries, or what would be typed at the caret. */
  readonly marks: Marks;
  readonly footnote: ParagraphId | false;
};

/** Answers true to let the editor go on with the key, false when it has dealt with it. */
export type KeyHandler = (
  chord: string,
  descriptor: KeyDescriptor,
  view: EditorView,
  pressed: KeyboardEvent,
) => boolean;

export type TextChangeHandler = (view: EditorView, change: TextChange, before: RichText) => void;

export type Authorship = { readonly "author-id"?: string | null; readonly "track?"?: boolean };

/**
 * The editor is built anew only for another paragraph, field or kind of document. Everything else may change
 * while it lives, and handlers need not keep their identity.
 */
export type FieldProps = TextProps & {
  readonly paragraphId: ParagraphId;
  readonly orderPath: OrderPath;
  /** `:document`, `:note`, `:comment`, `:research-question`, `:affix`, `:board-beat` and so on. */
  readonly docKind: Keyword;
  /** Takes the keyboard when it mounts, if the position's field is this one. */
  readonly focusPos?: (FieldSelection & { readonly field?: Field | null }) | null;

  /** With these the page breaks move along while the paragraph is typed. */
  readonly paragraph?: Paragraph;
  readonly format?: DocumentFormat;
  /** The analysed lines for which `pages` was worked out. */
  readonly lines?: readonly string[];

  /** For a paragraph of the document: `paragraphKeyHandler`. */
  readonly onKey?: KeyHandler;
  /**
   * Without it an edit is dispatched as `:change-content`, and the field follows its paragraph in the state.
   * With it `content` is only the first value, and commands bring later ones.
   */
  readonly onTextChange?: TextChangeHandler;
  /** Called before `:focus/selection-changed` is dispatched. */
  readonly onSelection?: (view: EditorView, selection: SelectionInfo) => void;
  /** Called when the field takes the keyboard. */
  readonly onFocus?: (view: EditorView, at: { readonly offset: number; readonly formats: Marks }) => void;
  /** Answers true when it has dealt with the clipboard; otherwise the field does it within its text. */
  readonly onPaste?: (author: Authorship, view: EditorView, paste: ClipboardEvent, slice: Slice) => boolean;

  readonly isTracking?: boolean;
  /** An account, or "owner". */
  readonly authorId?: string | null;
  readonly smartQuotes?: ScriptLanguage | false;
  readonly isMultiline?: boolean;
  /** In the letters of a language, if one is named. */
  readonly autoCapitalize?: boolean | CaseLanguage;
  /** Its first words belong to a sentence that has begun above. */
  readonly goesOn?: boolean | undefined;
  readonly disableBrowserSpellcheck?: boolean;
  /** A keyboard on the screen begins no sentence with a capital by itself. */
  readonly disableKeyboardCapitals?: boolean;
  /** The caret moves and text can be copied, but nothing changes. */
  readonly disableKeys?: boolean;
  /** That of the screen, which would only cover what is read. */
  readonly hidesKeyboard?: boolean;
  readonly isDrunkMode?: boolean;
  readonly hideComments?: boolean;
};
