import type { Command } from "@client/core/loop/commands";
import { event } from "@client/core/loop/events";
import { selectionFocusId } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import type { UndoEntry } from "@client/core/state/undo-steps";
import type { App } from "@client/core/views/view";
import { isCovered } from "@client/core/window/covered";
import { noteKeyboard } from "@client/core/window/keyboard-back";
import { pasteOf } from "@client/core/window/paste-event";
import { isApple, isOfInputMethod, writesSign } from "@client/core/window/pressed-key";
import { equal } from "@model/data";
import type { PageEntry } from "@model/document/lines/paginate-paragraph";
import { paragraphById } from "@model/document/paragraph";
import { fieldValue } from "@model/document/paragraph-text";
import type { RichText } from "@model/document/rich-text";
import { isInsert } from "@model/operations/text/text-change";
import type { TextChange } from "@model/operations/types";
import { history, redo, undo } from "prosemirror-history";
import type { Slice } from "prosemirror-model";
import { EditorState, type Plugin, type Transaction } from "prosemirror-state";
import { EditorView, type NodeViewConstructor } from "prosemirror-view";
import type { FieldSelection } from "../commands";
import type { Authorship, FieldProps } from "../field-props";
import { InlineReference } from "../InlineReference";
import { deletionInsets, type Inset, pageBreakInsets } from "../marks/insets";
import { type ReferenceKind, referenceHtml, referenceKinds } from "../marks/mark-html";
import type { Portals } from "../portals";
import { insetContent } from "../StaticText";
import { watchComposition } from "./composition";
import {
  type DecorationCommand,
  decorate,
  decorationPlugin,
  isAboutExactText,
  lineBreakPlugin,
  replacingSpans,
  spanDecorations,
} from "./decoration-plugin";
import { type EditDecorations, type SpanKey, spanKeys } from "./edit-decorations";
import { documentOf, selectionInfo } from "./editor-document";
import { handleFieldKey } from "./field-keys";
import { repaginate } from "./field-pages";
import { pasteText } from "./formatting";
import { capitalizedPlugin, inputRulesPlugin } from "./input-rules";
import { InsetWidgets } from "./inset-widgets";
import { reportClick, reportSelection } from "./report-selection";
import { runFieldCommand } from "./run-command";
import { htmlAttributes, schemaFor } from "./schema";
import { select, selecting } from "./select-in-field";
import { isFromState, showValue } from "./show-value";
import { changeOfSteps } from "./steps-to-change";

const historyPlugin = history();

/** The document has its own undo; only a field outside of it keeps a history. */
const pluginsOf = (props: FieldProps): Plugin[] => [
  decorationPlugin,
  lineBreakPlugin,
  capitalizedPlugin,
  inputRulesPlugin(props.smartQuotes, props.autoCapitalize, props.goesOn),
  ...(props.onTextChange ? [historyPlugin] : []),
];

const rulesChanged = (before: FieldProps, props: FieldProps): boolean =>
  (["smartQuotes", "autoCapitalize", "goesOn"] as const).some((key) => before[key] !== props[key]);

/**
 * WebKit scrolls to a selection that is set while its field takes the keyboard, though it was told not to. Whoever reads
 * elsewhere would be taken back to their caret.
 */
function inPlace(element: Element, focus: () => void): void {
  const places: [Element, number][] = [];
  for (let box = element.parentElement; box; box = box.parentElement) places.push([box, box.scrollTop]);
  focus();
  for (const [box, top] of places) if (box.scrollTop !== top) box.scrollTop = top;
}

/** The formatting bar floats over the lower edge, and hides no line in which somebody types. */
const BELOW_LINE = 84;

/** In milliseconds: nobody means the words of others before these have stood there for so long. */
const READING = 2000;

/** The editor of one field: what the writer does leaves it as events, and commands bring the rest. */
export class FieldEditor {
  readonly view: EditorView;
  /** What the editor shows, with the marks that it doesn't know. */
  value: RichText;
  /** The state has moved on, and a caret told now would be counted in the old text. */
  private isShowing = false;
  private isCaretUnreported = false;
  /** That caret had come to the end of the text when others wrote on. */
  private isOvertaken: boolean | undefined;
  /** When the text last changed other than by being typed here. */
  private changedAt = 0;
  private lastKey = "";
  /** Where the caret came from when it met the reference that is selected now. */
  private cameFromBehind = false;
  /** The step of the history that the last edit of this field belongs to. */
  private ownStep: UndoEntry["change"] | undefined;
  private hasWritten = false;
  /** What shows as long as an input method composes: where its text is drawn anew, it writes it once more. */
  private drawn: FieldProps | undefined;
  private isNewestStep = true;
  private readonly deletions: InsetWidgets;
  private readonly pageBreaks: InsetWidgets;
  private readonly stopWatching: () => void;

  constructor(
    element: HTMLElement,
    public props: FieldProps,
    private readonly dispatch: App["dispatch"],
    private readonly portals: Portals,
  ) {
    this.value = props.content;
    const render = (inset: Inset) => insetContent(inset, this.props.renderPageBreak);
    this.deletions = new InsetWidgets("deletions", portals, render);
    this.pageBreaks = new InsetWidgets("page-breaks", portals, render);
    const doc = documentOf(schemaFor(props.docKind), props.content);
    this.view = new EditorView(
      { mount: element },
      {
        state: EditorState.create({ doc, plugins: pluginsOf(props) }),
        attributes: (state) => this.attributes(state),
        scrollMargin: { top: 16, right: 16, bottom: BELOW_LINE, left: 16 },
        scrollThreshold: { top: 0, right: 0, bottom: BELOW_LINE, left: 0 },
        nodeViews: Object.fromEntries(referenceKinds.map((kind) => [kind, this.referenceView(kind)])),
        dispatchTransaction: (transaction) => this.dispatchTransaction(transaction),
        handleKeyDown: (_, pressed) => this.takeKey(pressed),
        handleClick: (view, position, click) => reportClick(view, position, click, this.props, dispatch),
        handlePaste: (view, paste, slice) => {
          this.leaveReference();
          return (
            this.props.disableKeys ||
            this.props.onPaste?.(this.author, view, paste, slice) ||
            this.paste(paste, slice)
          );
        },
        handleDrop: (_, drop) => this.takeDroppedLines(drop),
        handleDOMEvents: {
          keydown: (_, pressed) => {
            this.lastKey = pressed.key;
            this.readSelection();
            // The editor would claim every Escape, and so keep it from the menus that are open over the text.
            if (pressed.key !== "Escape" || isOfInputMethod(pressed)) return false;
            if (this.takeKey(pressed)) pressed.preventDefault();
            return true;
          },
          beforeinput: (_, input) => this.beforeInput(input),
          focus: (view) => {
            // A menu or dialog gives the keyboard back, but not the browser's selection; this restores it.
            view.focus();
            const { offset, marks } = selectionInfo(view.state);
            this.props.onFocus?.(view, { offset, formats: marks });
            // The editor's own handler takes back what a key does to the caret in the next moments.
            return true;
          },
        },
      },
    );
    this.stopWatching = watchComposition(this.view, (isOpen) => {
      dispatch(event(":richtext/composing", isOpen));
      if (!isOpen && this.drawn && !this.view.isDestroyed) this.draw();
    });
    // What a button does to the selection must meet the one on the screen.
    document.addEventListener("pointerdown", this.readSelection, true);
    this.redraw();
  }

  destroy(): void {
    document.removeEventListener("pointerdown", this.readSelection, true);
    this.view.destroy();
    this.stopWatching();
  }

  run(command: Command): void {
    try {
      runFieldCommand(this, command);
    } catch (error) {
      this.dispatch(
        event(":track-warning", { "error-msg": "pm-loop-error", command: command[0], "error-obj": error }),
      );
    }
  }

  /** Writes as the keyboard does, with the rules for typed text. */
  type(text: string): void {
    const { view } = this;
    const { from, to } = view.state.selection;
    const insertion = () => view.state.tr.insertText(text).scrollIntoView();
    if (!view.someProp("handleTextInput", (handle) => handle(view, from, to, text, insertion)))
      view.dispatch(insertion());
  }

  /** Without a selection the present one stays. */
  focus(selection: FieldSelection | undefined, scrolls: boolean): void {
    const { view } = this;
    view.dispatch(selecting(view.state, selection).setMeta("focus-move", true));
    if (view.isDestroyed) return;
    inPlace(view.dom, () => view.focus());
    // Under a dialog it waits until that has closed.
    if (isCovered(window)) noteKeyboard(view.dom);
    if (scrolls) view.dispatch(view.state.tr.scrollIntoView());
  }

  /** Shows a value that the state has already, reached by that change when it is known. */
  show(value: RichText, change?: TextChange, caretAt?: ":start" | ":end"): void {
    this.value = value;
    const { view } = this;
    if (documentOf(view.state.schema, value).eq(view.state.doc)) return;
    this.changedAt = performance.now();
    const { selection } = view.state;
    this.isShowing = true;
    this.readSelection();
    this.isShowing = false;
    const isNews = !view.state.selection.eq(selection);
    if (isNews) this.isOvertaken = view.state.selection.from === view.state.doc.content.size;
    view.dispatch(this.withChangeMarks(showValue(view.state, value, change, caretAt), change ?? []));
    // Whoever sends a change moves the state's caret along with it.
    if (isNews || (!change && !view.state.selection.eq(selection))) this.isCaretUnreported = true;
  }

  /** Makes sure that the field shows what the document has, whoever changed it or refused to. */
  follow(state: State): void {
    const { paragraphId, field, onTextChange } = this.props;
    const paragraph = onTextChange ? undefined : paragraphById(state, paragraphId);
    if (!paragraph) return;
    const { undos, redos } = state.edit?.history ?? {};
    const newest = undos?.at(-1)?.change;
    if (this.hasWritten) this.ownStep = newest;
    this.hasWritten = false;
    this.isNewestStep = newest === this.ownStep && !redos?.length;
    // Safe: a field with an editor holds rich text.
    const stored = fieldValue(paragraph, field);
    if (stored !== this.value) this.show(stored);
    const reports = this.isCaretUnreported && this.view.hasFocus() && selectionFocusId(state) === paragraphId;
    this.isCaretUnreported = false;
    if (reports) reportSelection(this.view, this.props, this.dispatch, this.isOvertaken);
    this.isOvertaken = undefined;
  }

  update(props: FieldProps): void {
    this.drawn ??= this.props;
    this.props = props;
    if (!this.view.composing) this.draw();
  }

  private draw(): void {
    const { view, props, drawn: before = props } = this;
    this.drawn = undefined;
    if (rulesChanged(before, props)) view.updateState(view.state.reconfigure({ plugins: pluginsOf(props) }));

    const { doc } = view.state;
    const { decorations = {} } = props;
    const differs = (key: keyof EditDecorations) => !equal(before.decorations?.[key], decorations[key]);
    // An edit takes these away from the words that it touches; the state knows which of them still hold.
    const isRenewed = (key: SpanKey) =>
      before.content !== props.content && isAboutExactText({ kind: key }) && Boolean(decorations[key]);
    const commands = spanKeys
      .filter((key) => differs(key) || isRenewed(key))
      .map((key) => replacingSpans(doc, decorations, key));
    if (differs("delete-marks") || differs("del-marker?") || differs("hover-deletes?"))
      commands.push(this.replacingDeletions(decorations));
    const isNewlyAnalysed = props.pages?.length && before.lines !== props.lines && !this.isAheadOfAnalysis;
    if (isNewlyAnalysed || !equal(before.pages, props.pages))
      commands.push(this.replacingPageBreaks(this.presentPages()));
    const looks = [
      "label",
      "placeholder",
      "disableKeys",
      "hidesKeyboard",
      "disableBrowserSpellcheck",
      "disableKeyboardCapitals",
    ] as const;
    if (commands.length === 0 && looks.every((key) => before[key] === props[key])) return;
    // Drawing puts the browser's caret back to where the editor knows it.
    this.readSelection();
    view.dispatch(decorate(view.state.tr, ...commands));
  }

  /** Draws everything that isn't text anew. */
  redraw(pages = this.presentPages()): void {
    const { doc, tr } = this.view.state;
    const { decorations = {} } = this.props;
    const spans = spanKeys.map((key) => replacingSpans(doc, decorations, key));
    this.view.dispatch(
      decorate(tr, ...spans, this.replacingDeletions(decorations), this.replacingPageBreaks(pages)),
    );
  }

  replacingDeletions(decorations: EditDecorations): DecorationCommand {
    return this.deletions.replacing(deletionInsets(decorations, this.value.t.length));
  }

  private replacingPageBreaks(pages: readonly PageEntry[] | undefined): DecorationCommand {
    const insets = this.props.renderPageBreak ? pageBreakInsets(pages, this.value.t.length) : [];
    return this.pageBreaks.replacing(insets);
  }

  private get isAheadOfAnalysis(): boolean {
    const { lines } = this.props;
    return lines !== undefined && lines.join("") !== this.value.t;
  }

  private presentPages(): readonly PageEntry[] | undefined {
    return (this.isAheadOfAnalysis && repaginate(this.props, this.value.t)) || this.props.pages;
  }

  private referenceView(kind: ReferenceKind): NodeViewConstructor {
    return ({ attrs: { target } }) => {
      const dom = document.createElement("span");
      for (const [name, value] of Object.entries(htmlAttributes(referenceHtml(kind, target))))
        dom.setAttribute(name, value);
      this.portals.fill(dom, () => <InlineReference kind={kind} target={target} />);
      return { dom, destroy: () => this.portals.remove(dom) };
    };
  }

  private attributes({ doc }: EditorState): Record<string, string> {
    const { label, placeholder, disableKeys, hidesKeyboard } = this.props;
    return {
      role: "textbox",
      "aria-label": label ?? placeholder ?? "Text",
      ...(this.props.disableBrowserSpellcheck && { spellcheck: "false" }),
      ...(this.props.disableKeyboardCapitals && { autocapitalize: "off" }),
      ...(disableKeys && { "aria-readonly": "true" }),
      ...(hidesKeyboard && { inputmode: "none" }),
      ...(placeholder && { "aria-placeholder": placeholder }),
      ...(placeholder && doc.content.size === 0 && { "data-placeholder": placeholder }),
    };
  }

  private get author(): Authorship {
    return { "author-id": this.props.authorId, "track?": this.props.isTracking };
  }

  /** The browser tells of a moved caret in a later task; the next key, press or co-writer's edit may come first. */
  private readonly readSelection = (): void => {
    if (this.view.hasFocus() && !this.view.composing) document.dispatchEvent(new Event("selectionchange"));
  };

  private dispatchTransaction(transaction: Transaction): void {
    if (this.view.isDestroyed) return;
    try {
      this.apply(transaction);
    } catch (error) {
      const report = { "error-msg": "PM-dispatch-transaction", "error-obj": error };
      this.dispatch(event(":errored", { "clear-doc?": true, report }));
    }
  }

  private apply(transaction: Transaction): void {
    const { view, props, value: before } = this;
    const { selection } = view.state;
    const isEdit = transaction.docChanged && !isFromState(transaction);
    if (isEdit && props.disableKeys) return;

    const { change, after } = changeOfSteps(isEdit ? transaction.steps : [], before, this.author);
    this.value = after;
    const pages = transaction.docChanged && props.renderPageBreak && repaginate(props, after.t);
    if (pages) decorate(transaction, this.replacingPageBreaks(pages));
    const state = view.state.apply(this.withChangeMarks(transaction, change));
    view.updateState(state);
    if ("node" in state.selection && !("node" in selection))
      this.cameFromBehind = !transaction.getMeta("pointer") && selection.from >= state.selection.to;

    if (change.length > 0) this.reportChange(change, before);
    // Whoever takes a change knows the caret from it; but a selection that it replaced is gone, with its marks.
    const hasMoved =
      !isFromState(transaction) && (isEdit ? !selection.empty : !state.selection.eq(selection));
    if ((hasMoved || transaction.getMeta("focus-move")) && !view.isDestroyed && !this.isShowing)
      reportSelection(view, props, this.dispatch);
  }

  private reportChange(change: TextChange, before: RichText): void {
    const { onTextChange, paragraphId, orderPath, field = ":content" } = this.props;
    this.hasWritten = true;
    if (onTextChange) onTextChange(this.view, change, before);
    else
      this.dispatch(
        event(":change-content", { "paragraph-id": paragraphId, "order-path": orderPath, field, change }),
      );
  }

  /** While changes are tracked, new text shows as such before the comparison has seen it. */
  private withChangeMarks(transaction: Transaction, change: TextChange): Transaction {
    if (!this.props.isTracking) return transaction;
    const changemarks = change
      .filter(isInsert)
      .map(({ p, i, m }) => [[p, p + i.length], { author: m?.by ?? "owner", changemark: "ins" }] as const);
    return decorate(transaction, { add: spanDecorations(transaction.doc, { changemarks }, "changemarks") });
  }

  /** An arrow selects a reference on its way. What is written or pasted next stands beside it, where the arrow led. */
  private leaveReference(): void {
    const { state } = this.view;
    const { selection } = state;
    if (!("node" in selection) || this.props.disableKeys) return;
    const offset = this.cameFromBehind ? selection.from : selection.to;
    this.view.dispatch(select(state.tr, { offset }));
  }

  private takeKey(pressed: KeyboardEvent): boolean {
    if (pressed.key === "Enter" || writesSign(pressed) || isOfInputMethod(pressed)) this.leaveReference();
    const isUnread = performance.now() - this.changedAt < READING;
    return handleFieldKey(this.view, pressed, this.props, this.dispatch, this.isNewestStep, isUnread);
  }

  /** The key that stands for what the browser is about to do. */
  private keyOf({ inputType, data }: InputEvent): string | undefined {
    if (inputType === "insertParagraph") return "Enter";
    if (inputType === "insertText") return data && [...data].length === 1 ? data : undefined;
    // Within a text the browser deletes by itself; before it there may be a paragraph to join.
    const { empty, from } = this.view.state.selection;
    return inputType === "deleteContentBackward" && empty && from === 0 ? "Backspace" : undefined;
  }

  private beforeInput(input: InputEvent): boolean {
    const isTaken = this.takeLines(input) || this.takeUnnamedKey(input) || this.takeHistory(input);
    if (isTaken) input.preventDefault();
    return isTaken;
  }

  /** So a keyboard on a screen writes what it has from the clipboard, and the browser would join the lines. */
  private takeLines({ inputType, data }: InputEvent): boolean {
    if (inputType !== "insertText" || !data?.includes("\n")) return false;
    this.readSelection();
    // Whoever dictates says "new line". A paste of nothing else would leave a paragraph's sentences in one. Other fields
    // take it, and Enter would close some of them.
    const { onPaste, isMultiline: shiftKey = false } = this.props;
    const enter = new KeyboardEvent("keydown", { key: "Enter", shiftKey, bubbles: true, cancelable: true });
    if (!data.trim() && onPaste && !this.view.dom.dispatchEvent(enter)) return true;
    const clipboardData = new DataTransfer();
    clipboardData.setData("text/plain", data);
    this.view.dom.dispatchEvent(pasteOf(clipboardData));
    return true;
  }

  /** From another window they come as if they were pasted there: the editor would run them into one another. */
  private takeDroppedLines({ dataTransfer: data, clientX: left, clientY: top }: DragEvent): boolean {
    const { view } = this;
    const at = view.posAtCoords({ left, top });
    const isSeveral = /[\r\n]/.test(data?.getData("text/plain").trim() ?? "");
    if (view.dragging || !data || !at || !isSeveral) return false;
    view.focus();
    view.dispatch(select(view.state.tr, { offset: at.pos }));
    return !view.dom.dispatchEvent(pasteOf(data));
  }

  /** Input methods and keyboards on the screen may keep a key's name, and this alone tells of it. */
  private takeUnnamedKey(input: InputEvent): boolean {
    // On Android the editor leaves Enter to the browser. It knows a new paragraph that comes of that, but no line break.
    const shiftKey = input.inputType === "insertLineBreak" && !isApple(navigator);
    const key = shiftKey ? "Enter" : this.keyOf(input);
    if (!key || (key === this.lastKey && !shiftKey)) return false;
    // Without its code, for which the editor has other ways on phones.
    const pressed = new KeyboardEvent("keydown", { key, shiftKey, bubbles: true, cancelable: true });
    return !this.view.dom.dispatchEvent(pressed) || input.inputType !== "insertText";
  }

  /** The browser's own history knows nothing of co-writers, or of other paragraphs. */
  private takeHistory({ inputType }: InputEvent): boolean {
    const { view, props } = this;
    if (props.disableKeys) return true;
    const isUndo = inputType === "historyUndo";
    if (!isUndo && inputType !== "historyRedo") return false;
    // The browser also sends its undo here from a dialog, whose fields have nothing to take back.
    if (!view.hasFocus()) return true;
    if (props.onTextChange) (isUndo ? undo : redo)(view.state, view.dispatch);
    else this.dispatch(isUndo ? event(":undo") : event(":redo"));
    return true;
  }

  /**
   * One line keeps its formats; the editor would run several into one another, so these come as plain text. So does a
   * line with a footnote's marker, which has no meaning outside of the text: a citation comes as words.
   */
  private paste({ clipboardData }: ClipboardEvent, { content }: Slice): boolean {
    const text = clipboardData?.getData("text/plain").replace(/\r\n?/g, "\n") ?? "";
    let hasMarker = false;
    content.descendants(({ type }) => {
      hasMarker ||= type.name === "footnote";
    });
    const isFormatted = !text.includes("\n") && !hasMarker && clipboardData?.types.includes("text/html");
    if (!text || isFormatted) return false;
    pasteText(this.view, this.props.isMultiline ? text : text.replace(/\s*\n\s*/g, " "));
    return true;
  }
}
