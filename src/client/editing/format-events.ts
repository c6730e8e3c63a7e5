import { type Command, command } from "@client/core/loop/commands";
import type { Effects } from "@client/core/loop/effects";
import { eventList } from "@client/core/loop/event-list";
import { type Events, event, handle } from "@client/core/loop/events";
import { isNarrowWindow, isUiToggled, uiSetting } from "@client/core/state/accessors";
import { isProductionModeOpen } from "@client/core/state/production-modes";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { closeOnEscape } from "@client/core/window/escape";
import {
  highlightedPart,
  type SelectedPart,
  selectedParts,
  trimmedPart,
} from "@client/richtext/selected-paragraphs";
import { type Color, themeColor } from "@client/ui/styles/colors";
import { dict, equal, type Keyword, nameOf } from "@model/data";
import { effectiveFormat, paragraphFormat } from "@model/document/document-format";
import { mainOrder, type Paragraph, paragraphById } from "@model/document/paragraph";
import { fieldTextLength, fieldValue, isRecordKind } from "@model/document/paragraph-text";
import { formatFieldOps } from "@model/operations/applying/document-operations";
import { closeParagraphPanelOps, setChangedOps } from "@model/operations/applying/path-operations";
import type { StyleMark } from "./events";
import { currentOrder, focusedId, focusPosition, selectionOps, textFormatOps } from "./focus/focus-ops";
import { formatsAt, impliedMarks, isInCapitals, paragraphMenuPath, selectedCountOps } from "./format-state";
import { isOpenLine } from "./paragraphs/kind-events";
import { setFieldsOp } from "./paragraphs/set-fields-op";
import type { TextFormatState } from "./state";

type Format = Events[":focus/format"];

const formatFlags: ReadonlyMap<StyleMark | undefined, Keyword> = new Map([
  [":b", ":bold?"],
  [":i", ":italic?"],
  [":u", ":underline?"],
  [":s", ":strike?"],
  [":upper-case", ":upper-case"],
]);

function formatParagraphs(state: State, request: Format): Effects | undefined {
  const { field, highlight, kind } = request;
  const mark = formatFlags.get(request.format?.[0]);
  const change = highlight
    ? { highlight }
    : "text-color" in request
      ? { "text-color": request["text-color"] ?? null }
      : mark && { mark };
  if (change) return { dispatch: [event(":selection/toggle-mark", { field, ...change })] };
  const head = state.edit?.selection?.["head-id"];
  if (!kind || !head) return undefined;
  return {
    dispatch: [
      event(":paragraphs/set-kind", { "paragraph-id": head, kind }),
      event(":selection/clear"),
      event(":focus/set", { "paragraph-id": head }),
    ],
  };
}

type Range = { readonly offset: number; readonly length: number };

export const colorName = (color: string | null | undefined): string | null =>
  !color || color === ":none" ? null : color.replace(/^:/, "");

/** What a choice in the palettes of colours does; without a colour there is none. */
export const colorFormat = (mark: "highlight" | "text-color", color?: Color) =>
  event(
    ":focus/format",
    mark === "text-color"
      ? { "text-color": color ? themeColor(color) : null }
      : { highlight: color ? themeColor(color) : ":none" },
  );

function formatCommands(request: Format, range: Range | null): readonly Command[] {
  if (request.format?.length) return [command(":quill/toggle-formats", request.format, range)];
  if (request.link !== undefined) return [command(":quill/link", request.link, range)];
  if ("text-color" in request)
    return [command(":pm/text-color", { value: colorName(request["text-color"]), ...range })];
  if (!request.highlight) return [];
  return [
    command(":quill/format", { kind: "highlight", value: colorName(request.highlight), ...range }),
    ...(range?.length ? [command(":quill/focus", range.offset + range.length, 0)] : []),
  ];
}

function formatField(state: State, request: Format): Effects | undefined {
  const tfm = state.edit?.tfm;
  const paragraph = paragraphById(
    state,
    request["paragraph-id"] ?? tfm?.["paragraph-id"] ?? focusedId(state),
  );
  // The editor would show what the document then refuses.
  if (!paragraph || state.edit?.["readonly?"]) return undefined;
  if (!isRecordKind(paragraph) && isProductionModeOpen(state)) return undefined;
  const { id } = paragraph;
  const selected = tfm?.["paragraph-id"] === id ? tfm : undefined;
  const field = request.field ?? selected?.field ?? ":content";
  const asked = request.offset ?? selected?.offset;
  const offset = asked === ":end" ? fieldTextLength(paragraph, field) : asked;
  const length = request.length ?? selected?.length ?? 0;
  // Selecting the bare caret anew would make the editor forget the styles that were just switched on there.
  const range =
    offset === undefined || (length === 0 && request.offset === undefined) ? null : { offset, length };

  // What the kind implies can only be taken from a part of the text once it is a mark of the text.
  const implied = Object.keys(impliedMarks(state, paragraph));
  const laid = request.format?.some((mark) => implied.includes(nameOf(mark)))
    ? formatFieldOps(paragraph, field, paragraphFormat(effectiveFormat(state), paragraph))
    : null;
  const isFieldNamed = request.field ?? selected?.field ?? focusPosition(state, id)?.field;
  return {
    "error-tracker": !isFieldNamed && {
      "error-msg": "format--missing-field",
      severity: "warning",
      format: request.format,
      kind: request.kind,
      "text-format": {
        offset: tfm?.offset,
        length: tfm?.length,
        "macro?": tfm?.["macro?"],
        "changed?": tfm?.["changed?"],
      },
    },
    "document-ops": laid?.ops,
    // The field's own edit follows, and both are one step of undo.
    "apply-ops": laid ? [setAt([":edit", ":history", ":joins-next?"], true)] : [],
    "send-commands": formatCommands(request, range).map((each) => ({
      "paragraph-id": id,
      field,
      command: each,
    })),
    dispatch: request.kind
      ? [event(":paragraphs/set-kind", { "paragraph-id": id, kind: request.kind })]
      : request.link !== undefined && offset !== undefined
        ? [event(":focus/set", { "paragraph-id": id, field, offset: offset + length })]
        : [],
  };
}

handle(":focus/format", ({ state }, request = {}) =>
  state.edit?.selection?.["macro?"] ? formatParagraphs(state, request) : formatField(state, request),
);

handle(":selection/center-paragraph", ({ state }) => {
  const selected = selectedParts(state).map(([paragraph]) => paragraph);
  const lines =
    selected.length > 0
      ? selected.filter(({ kind }) => kind !== ":dual")
      : [paragraphById(state, focusedId(state))];
  const operations = lines.flatMap((line) =>
    isOpenLine(state, line) && line.format?.align !== ":center"
      ? [setFieldsOp(line, [[":format", ":align"], ":center"])]
      : [],
  );
  return operations.length > 0 ? { "document-ops": operations } : undefined;
});

/** What the menu of revision marks goes by. */
function changeFacts(
  paragraph: Paragraph,
  parts: readonly SelectedPart[],
  [start, end]: readonly [number, number],
): TextFormatState {
  const paragraphs = parts.length > 0 ? parts.map(([each]) => each) : [paragraph];
  const marked = (paragraph.content?.ms ?? []).filter(({ marks }) => marks.ins || marks.forcemark);
  const isAnySelected = marked.some((range) => range.start < end && range.end > start);
  return {
    "changed?": paragraphs.some((each) => each["edited?"] || each.ins || each.del),
    "ins-only?": !paragraph["edited?"],
    "marks-selected?": isAnySelected,
    "all-marks-selected?": isAnySelected && marked.every((range) => range.start >= start && range.end <= end),
  };
}

handle(":text-format-menu/show", ({ state }, { side, ...request }) => {
  const {
    "paragraph-id": id,
    field = ":content",
    offset = 0,
    length = 0,
    "macro?": isMacro = false,
  } = request;
  const paragraph = paragraphById(state, id);
  if (!paragraph || paragraph.kind === ":dual" || side === ":comparison") return;
  const path = request["order-path"] ?? currentOrder(state);
  const text = fieldValue(paragraph, field).t.slice(offset, offset + length);
  const parts: readonly SelectedPart[] = isMacro
    ? selectedParts(state)
    : length > 0
      ? [[paragraph, offset, offset + length]]
      : [];
  const selected = parts.length > 0 ? parts.map(trimmedPart) : null;
  const startsComment = isNarrowWindow(state) && uiSetting(state, ":mobile/editor-tab") === ":comments";
  return {
    "apply-ops": [
      ...selectionOps(state, { offset, length }),
      ...selectedCountOps(state, equal(path, mainOrder) ? selected : null),
      ...textFormatOps(state, {
        ...nothingUnderCaret,
        ...request,
        ...changeFacts(paragraph, parts, [offset, offset + length]),
        "open?": true,
        field,
        offset,
        length,
        text,
        "macro?": isMacro,
        "order-path": path,
        formats: formatsAt(state, paragraph, request.formats, field, offset, isMacro ? 0 : length),
        "upper-case-selection?": !isMacro && isInCapitals(text),
        "selected-paragraphs": selected,
        "highlight-paragraphs": selected && parts.map(highlightedPart),
      }),
      ...setChangedOps(state, [":edit"], [[":text-selected", dict([[id, true]])]]),
    ],
    dispatch: eventList(
      startsComment && selected && event(":comments/start-focused", { "from-menu?": true }),
    ),
  };
});

const nothingUnderCaret = {
  "selection-pos": null,
  "caret-pos": null,
  link: null,
  "paragraph-link": null,
  footnote: null,
  "full?": false,
  "down?": false,
} as const;

export const menuFlags = {
  link: ":text-format/link-menu?",
  colors: ":text-format/color-select?",
  marks: ":text-format/marks-menu?",
} as const;

handle(":text-format-menu/close", ({ state }, payload = {}) => {
  const { "paragraph-id": id, field, offset, length, "open?": isOpen } = state.edit?.tfm ?? {};
  const restores = payload?.["restore-focus?"] && id && !state.edit?.selection?.["macro?"];
  const openFlags = Object.values(menuFlags).filter((flag) => isUiToggled(state, flag));
  return {
    "apply-ops": isOpen
      ? textFormatOps(state, {
          ...nothingUnderCaret,
          "open?": false,
          text: "",
          "selected-paragraphs": null,
          "highlight-paragraphs": null,
        })
      : [],
    "dispatch-after": [
      ...openFlags.map((flag) => event(":ui/toggle-off", { flag })),
      ...(restores ? [event(":focus/set", { "paragraph-id": id, field, offset, length })] : []),
    ],
  };
});

handle(":format-menu/toggle", ({ state }, { "paragraph-id": id }) => ({
  "apply-ops": [
    ...closeParagraphPanelOps(paragraphMenuPath, state),
    ...(state.edit?.["format-menu/paragraph"]?.["paragraph-id"] === id
      ? []
      : [
          setAt([...paragraphMenuPath, ":paragraph-id"], id),
          setAt([...paragraphMenuPath, ":open?", id], true),
        ]),
  ],
  dispatch: [event(":text-format-menu/close")],
}));

handle(":format-menu/close", ({ state }) => ({
  "apply-ops": closeParagraphPanelOps(paragraphMenuPath, state),
}));

closeOnEscape("text-format", event(":text-format-menu/close"));
