/*
 * Edits the format of one element kind, with a live sample that shows the result. Rows take the
 * kind's format from `useKindFormat` and send changes through its `write`; the label, the keys and
 * the next kind go out as events of their own. The same editor serves as a panel of the settings
 * and as the sheet in the advanced dialog, and `isSheet` decides which rows and which form of the
 * sample appear.
 */
import { event } from "@client/core/loop/events";
import type { Text } from "@client/core/views/translation";
import { useApp, useQuery } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { SettingRow } from "@client/ui/displays/SettingRow";
import { CommittedInput } from "@client/ui/inputs/CommittedInput";
import { classes, colorLabel, standardPalette } from "@client/ui/styles/colors";
import { dict, lookup } from "@model/data";
import { normalizeHexColor, paletteColor } from "@model/document/colors";
import { type ElementFormat, elementKindTable } from "@model/document/element-kinds";
import type { Field } from "@model/document/rich-text";
import type { CSSProperties } from "react";
import { blockWidths, elementSteps, MarginRuler } from "../MarginRuler";
import { SelectRow, spacingChoices, spacingLabel, spacingOf } from "../rows";
import { changesBelow, useFormat } from "../use-format";
import { KindKeyRows, NextKindRow } from "./KindKeyRows";
import { TextStyleToolbar } from "./TextStyleToolbar";
import { TimesOfDayRow } from "./TimesOfDayRow";
import { type Kind, useEditedKind, useKinds } from "./use-kinds";

type Props = { readonly edited: Kind };

/**
 * Ties reading and writing to one kind, so callers pass bare keys such as `{ align: ":center" }`
 * and the path below `:elements` is added here. A kind without an entry reads as an empty format,
 * which is why callers bring their own defaults. A value may also be null, as the color row sends
 * for its default.
 */
function useKindFormat({ kind }: Kind) {
  const { format, disabled, change } = useFormat();
  const write = (values: { readonly [Key in keyof ElementFormat]?: ElementFormat[Key] | null }) =>
    change(...changesBelow([":elements", kind], values));
  return { page: format.page, format: lookup(format.elements, kind) ?? {}, disabled, write };
}

/**
 * An alignment other than center or right, a missing one included, is drawn as left.
 */
function sampleStyle(format: ElementFormat, isDocument: boolean): CSSProperties {
  const lines = [format["underline?"] && "underline", format["strike?"] && "line-through"];
  // With both flags on, the decoration is "underline line-through". Font size and first-line
  // indent apply only to the document form of the sample, where a size factor of 1.5 gives 24px.
  return {
    color: normalizeHexColor(format["text-color"]),
    textDecoration: lines.filter(Boolean).join(" "),
    textAlign: format.align === ":center" ? "center" : format.align === ":right" ? "right" : "left",
    ...(isDocument && {
      font: `${16 * (format["size-factor"] ?? 1)}px var(--font-document)`,
      textIndent: `${format["indent-first"] ?? 0}cm`,
    }),
  };
}

function Preview({ edited, hasMargins }: Props & { readonly hasMargins: boolean }) {
  const { dispatch, text } = useApp();
  const { kind } = edited;
  const { page, format, write } = useKindFormat(edited);
  // `format` says what to draw; this one says what is stored for the kind, which the reset below
  // needs to know.
  const stored = lookup(useQuery(":document/stored-format")?.elements, kind);
  // The sample column and the ruler both use these numbers, so they stay aligned. A kind without
  // its own width takes the page's.
  const [indent, width, top] = [
    format.indent ?? 0,
    format["max-chars"] ?? page["max-chars"],
    format.top ?? 0,
  ];
  // Only numbers stored for this kind can be reset. With just an indent stored, `unset` holds the
  // single path `[":format", ":elements", kind, ":indent"]`; with neither key stored it is empty
  // and the ruler gets false in place of a reset function.
  const ownKeys = (["max-chars", "indent"] as const).filter((key) => typeof stored?.[key] === "number");
  const unset = ownKeys.map((key) => [":format", ":elements", kind, `:${key}`]);
  // The spacing strip's height is held between 1 and 4 rem: a spacing of 0 still draws 1rem, and 6
  // draws 4rem, while its caption gives the real number. Without margins the strip and ruler go,
  // and the sample takes on the document's font size and first-line indent instead.
  return (
    <div className="format-paper element-sample">
      <div className="is-column" style={blockWidths(page["margin-left"] + indent, width)}>
        {hasMargins && (
          <div
            className={classes("is-spacing", top > 0 && "is-on")}
            style={{ height: `${Math.min(Math.max(top, 1), 4)}rem` }}
          >
            {format["page-break?"]
              ? text("page-break", "page break")
              : text("labelled", "%1: %2", [text("lines", "lines"), top])}
          </div>
        )}
        <div
          className={classes(
            "is-line",
            format["upper-case?"] && "ttu",
            format["bold?"] && "bold",
            format["italic?"] && "i",
          )}
          style={sampleStyle(format, !hasMargins)}
        >
          {lookup(elementKindTable, kind)?.lorem ?? "Lorem"}
        </div>
      </div>
      {hasMargins && (
        <MarginRuler
          indent={indent}
          width={width}
          {...elementSteps(indent, width, write)}
          reset={unset.length > 0 && (() => dispatch(event(":set-fields", { unset })))}
        />
      )}
    </div>
  );
}

/**
 * Only a custom kind can be renamed, and only with write access. The name is stored with the
 * custom elements, not in the format, so it bypasses `write`.
 */
function LabelRow({ edited }: Props) {
  const { dispatch, text } = useApp();
  const mayWrite = useQuery(":write-access?");
  const label = text("label", "Label");
  const path = [":custom-elements", edited.kind, ":label"];
  return (
    <SettingRow label={label}>
      <CommittedInput
        aria-label={label}
        className="setting-choice f7"
        placeholder={text("format/add-element-name", "add an element name")}
        disabled={!edited.isCustom || !mayWrite}
        value={edited.label ?? ""}
        onCommit={(typed) => dispatch(event(":set-fields", { to: dict<Field, unknown>([[path, typed]]) }))}
      />
    </SettingRow>
  );
}

const swatch = (color: string, name: string) => (
  <span className="flex-c gap2">
    <span className="text-swatch" style={{ background: color }} />
    {name}
  </span>
);

/** A shade that can be read on paper. */
const textColors = (text: Text) =>
  standardPalette.flatMap((name) => {
    // A palette name whose color does not normalize yields an empty array, which `flatMap` drops,
    // so each entry has a usable value.
    const value = normalizeHexColor(paletteColor(name, 80));
    return value ? [{ value, label: swatch(value, colorLabel(text, name)) }] : [];
  });

function TextColorRow({ edited }: Props) {
  const { text } = useApp();
  const { format, disabled, write } = useKindFormat(edited);
  // A stored color that does not normalize is still shown by its raw text without the colon, so
  // ":teal" would read "teal". The empty value stands for the default black, and choosing it
  // writes null instead of a color.
  const color = normalizeHexColor(format["text-color"]);
  return (
    <SelectRow
      label={text("format/text-color", "Text color")}
      entries={[
        { value: "", label: swatch("var(--page-text)", text("black", "Black")) },
        ...textColors(text),
      ]}
      value={color ?? format["text-color"] ?? ""}
      otherLabel={color ? swatch(color, color) : format["text-color"]?.replace(":", "")}
      disabled={disabled}
      onChoose={(value) => write({ "text-color": value || null })}
    />
  );
}

function DeleteButton({ edited }: Props) {
  const { text } = useApp();
  // Picks the kind to show once this one is gone: the last other custom kind, else `:transition`,
  // else the first that remains. With custom kinds A and B, deleting B leads to A; deleting a sole
  // custom kind leads to `:transition`. If no kind is left, the event below names `:page`.
  const others = useKinds().filter(({ kind }) => kind !== edited.kind);
  const next =
    others.findLast(({ isCustom }) => isCustom) ??
    others.find(({ kind }) => kind === ":transition") ??
    others[0];
  // A click only opens the question. The delete event travels inside it as `then`, with the kind
  // to switch to already worked out.
  const question = event(":ui.prompt/open", {
    message: text("format/delete-element", "Delete this element?"),
    then: event(":custom-element/delete", { "element-id": edited.kind, "switch-to": next?.kind ?? ":page" }),
  });
  return (
    <div className="pv2">
      <SecondaryButton icon=":phosphor/trash" disabled={!useQuery(":write-access?")} onClick={question}>
        {text("delete", "Delete")}
      </SecondaryButton>
    </div>
  );
}

const lineHeights = [1, 1.25, 1.5, 1.75, 2].map((value) => ({ value, label: String(value) }));

function KindEditor({ edited, isSheet }: Props & { readonly isSheet: boolean }) {
  const { text } = useApp();
  const kinds = useKinds();
  // The query stands on the left of `||` so that the hook runs on each render; with `isSheet`
  // first, it would be skipped in the sheet. When `:plumetta?` holds, the panel drops the ruler
  // and the spacing row, but the sheet keeps them.
  const hasMargins = !useQuery(":plumetta?") || isSheet;
  const { format, disabled, write } = useKindFormat(edited);
  // Spacing and page break exclude each other, so the spacing row writes both keys at once: a page
  // break sets `top` to 0, and a spacing of 2 also turns the page break off. Writing one key alone
  // could leave the other in force.
  return (
    <>
      <TextStyleToolbar format={format} disabled={disabled} onChange={write} />
      <Preview edited={edited} hasMargins={hasMargins} />
      <LabelRow edited={edited} />
      {hasMargins && (
        <SelectRow
          label={text("format/spacing-before", "Spacing before")}
          entries={spacingChoices(text)}
          value={spacingOf(format)}
          otherLabel={spacingLabel(text, spacingOf(format))}
          disabled={disabled}
          onChoose={(top) =>
            write(top === ":page-break" ? { "page-break?": true, top: 0 } : { "page-break?": false, top })
          }
        />
      )}
      <SelectRow
        label={text("line-height", "Line height")}
        entries={lineHeights}
        value={format["line-height"] ?? 1}
        disabled={disabled}
        onChoose={(height) => write({ "line-height": height })}
      />
      {!isSheet && <TextColorRow edited={edited} />}
      <KindKeyRows edited={edited} isSheet={isSheet} />
      <NextKindRow label={text("format/next-element", "Next element")} kind={edited.kind} choices={kinds} />
      {edited.kind === ":scene" && <TimesOfDayRow />}
      {edited.isCustom && <DeleteButton edited={edited} />}
    </>
  );
}

/** The format of the chosen kind: a panel of the settings, or the sheet of the advanced options. */
export function ElementEditor({ isSheet = false }: { readonly isSheet?: boolean }) {
  const edited = useEditedKind();
  // Keyed by kind, so switching kinds mounts a fresh editor and local input state does not pass
  // from one kind to another. Nothing is drawn while no kind is being edited.
  return edited ? <KindEditor key={edited.kind} edited={edited} isSheet={isSheet} /> : null;
}
