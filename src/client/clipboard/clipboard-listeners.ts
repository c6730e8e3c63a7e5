import { log } from "@client/core/errors/log";
import type { System } from "@client/core/loop/components";
import { type Events, event } from "@client/core/loop/events";
import { isMultiParagraphSelection } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import { cleanText } from "@client/core/views/texts";
import { type App, answerNow } from "@client/core/views/view";
import { isCovered, isMarkedBeside } from "@client/core/window/covered";
import { listenOnPage } from "@client/core/window/page-listeners";
import { writableBeside } from "@client/editing/focus/focus-ops";
import { isJoinable } from "@client/editing/paragraphs/remove-events";
import { pasteText } from "@client/richtext/editor/formatting";
import type { FieldProps } from "@client/richtext/field-props";
import type { FieldPlace } from "@client/selection/field-selection";
import { decode, equal, isKeyword, isRecord, nameOf } from "@model/data";
import { takesPictures } from "@model/document/containers";
import { upperCaseKinds } from "@model/document/document-format";
import { mainOrder, type Paragraph, paragraphById } from "@model/document/paragraph";
import { fieldValue, isSameField } from "@model/document/paragraph-text";
import { colorsOf } from "@model/document/prose-look";
import { type RichText, splitRichText } from "@model/document/rich-text";
import { flavourId } from "@model/product/build";
import {
  type Contents,
  clipboardContents,
  copiedParagraphs,
  fillClipboard,
  isCopyingDisabled,
  KIND_TYPE,
  OWN_TYPE,
} from "./copy";
import {
  bringFootnotes,
  FOOTNOTES_TYPE,
  footnoteContents,
  MARKED_TEXT_TYPE,
  newFootnoteIds,
  withNewIds,
  writeShownText,
} from "./footnotes";
import { formattedLine, hasPicture, htmlToParagraphs } from "./html-reader";

function decoded(encoded: string): unknown {
  if (!encoded) return undefined;
  try {
    return decode(encoded);
  } catch (error) {
    log.warn("editor.clipboard", "Unreadable data; the plain text is pasted", error);
    return undefined;
  }
}

function ownData(encoded: string): Pick<Events[":paste"], "paragraphs" | "topic"> | undefined {
  const data = decoded(encoded);
  const { paragraphs, topic } = isRecord(data) ? data : ({} as Record<string, unknown>);
  const isUsable =
    Array.isArray(paragraphs) && paragraphs.some((each) => isRecord(each) && isKeyword(each["kind"]));
  return isUsable ? { paragraphs, topic } : undefined;
}

const textIn = (data: DataTransfer, type: string): string =>
  cleanText(
    data
      .getData(type)
      .replace(/\r\n?|\u2029/g, "\n")
      .replace(/[^\S\n\u3000]/g, " "),
  );

/** Some pages copy HTML alone. With a picture comes some that only names it. */
function textOf(data: DataTransfer, html: string): string {
  const text = textIn(data, "text/plain");
  if (text || !html || data.files.length > 0) return text;
  return htmlToParagraphs(html)
    .map(({ content }) => content?.t ?? "")
    .join("\n");
}

function readClipboard(data: DataTransfer) {
  const kind = `:${data.getData(KIND_TYPE)}`;
  const html = data.getData("text/html");
  const footnotes = decoded(data.getData(FOOTNOTES_TYPE));
  return {
    ...ownData(data.getData(OWN_TYPE)),
    footnotes,
    // Other programs get capitals as they are shown; here they are typed letters again.
    text: (!footnotes && textIn(data, MARKED_TEXT_TYPE)) || textOf(data, html),
    html,
    kind: kind.length > 1 && isKeyword(kind) ? kind : undefined,
  };
}

/** Only prose does: a document, or the body of a note. */
const takesHtml = ({ "order-path": path }: FieldPlace): boolean =>
  flavourId === "plumetta" || path[1] === ":paragraphs";

const isAddress = (text: string): boolean => /^https?:\/\/\S+$/.test(text.trim());

/** One line goes into the field's text; several become paragraphs. */
export const fieldPasteHandler =
  (app: App, place: FieldPlace): NonNullable<FieldProps["onPaste"]> =>
  (_, view, paste, slice) => {
    const { dispatch } = app;
    const data = paste.clipboardData;
    if (!data) return false;
    const pasted = readClipboard(data);
    const { text, kind } = pasted;
    const line = text.replace(/^\s*\n|\n\s*$/g, "");
    const copied = textIn(data, MARKED_TEXT_TYPE) || line;
    const [file] = data.files;
    const isFile = file && line.trim() === "";
    const isSeveral =
      pasted.paragraphs ||
      line.includes("\n") ||
      (!isFile && !kind && takesHtml(place) && takesPictures(place["order-path"]) && hasPicture(pasted.html));
    if (isSeveral) dispatch(event(":focus/catch-up"));
    const { from, to } = view.state.selection;
    if (isSeveral) {
      dispatch(event(":paste", { ...pasted, ...place, selection: { offset: from, length: to - from } }));
    } else if (isFile) {
      const { "order-path": path, "paragraph-id": id } = place;
      const upload = { "image-file": file, "mime-type": file.type, "order-path": path, "paragraph-id": id };
      dispatch(event(":image/prep-upload", upload));
      dispatch(event(":image/others-left-out", { files: [...data.files] }));
    } else if (from < to && isAddress(line) && !isAddress(view.state.doc.textBetween(from, to))) {
      dispatch(event(":focus/format", { link: line.trim() }));
    } else if (copied !== "") {
      const isEmpty = view.state.doc.content.size === 0;
      dispatch(event(":clipboard/end-step"));
      // What one of our fields has copied keeps its styles.
      if (kind && cleanText(slice.content.textBetween(0, slice.content.size)) === copied) {
        const [path, document] = [place["order-path"], answerNow(app, ":document")];
        const newIds = newFootnoteIds({ document, topic: answerNow(app, ":topic") }, path, pasted.footnotes);
        if (pasted.footnotes) dispatch(bringFootnotes(withNewIds(pasted.footnotes, newIds)));
        const content = withNewIds(slice.content.toJSON(), newIds);
        const inserted = view.state.schema.nodeFromJSON({ type: view.state.doc.type.name, content });
        view.dispatch(view.state.tr.replaceSelection(inserted.slice(0)).scrollIntoView());
      } else pasteText(view, ...formattedLine(takesHtml(place) ? pasted.html : undefined, line));
      dispatch(event(":clipboard/end-step"));
      if (kind && isEmpty) dispatch(event(":clipboard/take-kind", { ...place, kind }));
    }
    return true;
  };

/** By then the browser has pasted what a click of the middle button stands for. */
const CLICK_MS = 100;

/** The paragraph in whose editor the clipboard is used. */
function editedParagraph(state: State, { target }: ClipboardEvent): Paragraph | undefined {
  const id = state.edit?.tfm?.["paragraph-id"];
  const box = target instanceof Element ? target.closest<HTMLElement>("[data-text-of]") : null;
  return box?.dataset["textOf"] === id ? paragraphById(state, id) : undefined;
}

/** Cutting all the text of a paragraph of the script takes the paragraph, unless no other is there to type in. */
function wholeParagraph(state: State, cut: ClipboardEvent): Paragraph | undefined {
  const paragraph = editedParagraph(state, cut);
  const { field, length, "order-path": path } = state.edit?.tfm ?? {};
  const isWhole = paragraph && length && length === paragraph.content?.t.length && isJoinable(paragraph);
  if (!isWhole || !isSameField(field, ":content") || !equal(path, mainOrder)) return undefined;
  const { id } = paragraph;
  const other = writableBeside(state, path, id, ":up") ?? writableBeside(state, path, id, ":down");
  return other && paragraph;
}

const isInOtherField = ({ target }: ClipboardEvent): boolean =>
  isCovered(window) ||
  (target instanceof Element && target.closest("input, textarea, .ProseMirror") !== null);

function copyParagraphs(system: System, copy: ClipboardEvent): void {
  const state = system[":app-state"].value;
  if (isCopyingDisabled(state)) {
    // What one has typed oneself is free.
    if (copy.target instanceof Element && copy.target.closest("input, textarea, .comment-composer")) return;
    fillClipboard(copy, {});
    system.platform.window.alert(
      system[":editor.system/translation"].text("copy/disabled", "Copying was disabled"),
    );
    return;
  }
  const isCut = copy.type === "cut";
  const whole = isCut ? wholeParagraph(state, copy) : undefined;
  const paragraphs = whole
    ? [whole]
    : isInOtherField(copy) || isMarkedBeside()
      ? []
      : copiedParagraphs(state);
  if (paragraphs.length === 0) return;
  fillClipboard(copy, clipboardContents(state, paragraphs));
  system.dispatch(
    event(":clipboard/copy-paragraphs", {
      paragraphs: whole && [whole],
      "cut?": isCut,
      "full-paragraph-id": whole?.id,
    }),
  );
}

type Beside = {
  readonly contents: Contents;
  readonly state: State;
  readonly selected: RichText;
  readonly isUpper: boolean;
};

/** What goes beside the selected text of a paragraph. */
function besideText(state: State, paragraph: Paragraph): Beside {
  const { field, offset = 0, length = 0 } = state.edit?.tfm ?? {};
  const [selected] = splitRichText(splitRichText(fieldValue(paragraph, field), offset)[1], length);
  const footnotes = footnoteContents(state, [{ ...paragraph, content: selected }]);
  const isCue = isSameField(field, ":character") || isSameField(field, ":right-character");
  const isUpper = isCue || (upperCaseKinds.has(paragraph.kind) && isSameField(field, ":content"));
  return { contents: { [KIND_TYPE]: nameOf(paragraph.kind), ...footnotes }, state, selected, isUpper };
}

/** After the field's editor, which empties the clipboard before it writes its text. */
function addContents(
  { clipboardData: data, defaultPrevented: isWritten }: ClipboardEvent,
  { contents, state, selected, isUpper }: Beside,
): void {
  if (!data || !isWritten) return;
  for (const [type, value] of Object.entries(contents)) data.setData(type, value);
  writeShownText(state, selected, isUpper, data);
  // The editor marks only text that begins with an element, and reads other text without its outer spaces.
  const html = data.getData("text/html");
  const marked = html.includes("data-pm-slice") ? html : `<span data-pm-slice="0 0 []">${html}</span>`;
  // Other programs know none of our styles.
  const { body } = new DOMParser().parseFromString(
    isUpper ? `<span style="text-transform:uppercase">${marked}</span>` : marked,
    "text/html",
  );
  for (const element of body.querySelectorAll<HTMLElement>("[data-color], .upper-case-true")) {
    const color = element.dataset["color"];
    const { ink, ground } = colorsOf(
      element.matches(".paragraph-text-color") ? { "text-color": color } : { highlight: color },
    );
    Object.assign(
      element.style,
      ink ? { color: ink } : ground ? { backgroundColor: ground } : { textTransform: "uppercase" },
    );
  }
  data.setData("text/html", body.innerHTML);
}

listenOnPage((system) => {
  const { document } = system.platform.window;
  // Noted before the editor's turn, since a cut may take the event's target off the page.
  let added: Beside | undefined;
  const beforeEditor = (copy: ClipboardEvent) => {
    const state = system[":app-state"].value;
    const source = editedParagraph(state, copy);
    added = source && besideText(state, source);
    copyParagraphs(system, copy);
  };
  for (const type of ["copy", "cut"] as const) {
    document.addEventListener(type, beforeEditor, true);
    document.addEventListener(type, (copy) => {
      if (added) addContents(copy, added);
      // It would keep the whole state of this moment until the next copy.
      added = undefined;
    });
  }
  // On Linux the middle button pastes, too, also beside any field. It means that place, and not the selected paragraphs.
  let isMiddleClick = false;
  const noteClick = ({ button }: MouseEvent) => {
    if (button !== 1) return;
    isMiddleClick = true;
    setTimeout(() => (isMiddleClick = false), CLICK_MS);
  };
  document.addEventListener("mouseup", noteClick, true);
  document.addEventListener("paste", (paste) => {
    if (
      isMiddleClick ||
      !isMultiParagraphSelection(system[":app-state"].value) ||
      isInOtherField(paste) ||
      !paste.clipboardData
    )
      return;
    paste.preventDefault();
    system.dispatch(event(":paste", { ...readClipboard(paste.clipboardData), "document-paste?": true }));
  });
});
