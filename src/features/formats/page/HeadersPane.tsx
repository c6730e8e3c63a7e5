import { event } from "@client/core/loop/events";
import type { Text } from "@client/core/views/translation";
import { useApp, useQuery } from "@client/core/views/view";
import { isOnlyAway } from "@client/core/window/leaving";
import { HeaderFooterField, templateClasses } from "@client/page/HeaderFooter";
import { useEditedScript } from "@client/page/use-script";
import { ScriptSettings } from "@client/ui/displays/ScriptSettings";
import { SettingRow } from "@client/ui/displays/SettingRow";
import { classes } from "@client/ui/styles/colors";
import { placeSettingsTab } from "@features/settings/registry";
import { headerFooterPlaceholders, sectionNames } from "@model/document/lines/headers-footers";
import { scriptWords } from "@model/document/script-words";
import { wholeNumberIn } from "@model/formats/format-values";
import { type SyntheticEvent, useEffect, useLayoutEffect, useRef, useState } from "react";
import { StyleButtons } from "../elements/TextStyleToolbar";
import { hideOrShow, NamedSwitchRow } from "../rows";
import { type Cell, cellTemplate, MOST_INTRO_PAGES } from "./header-events";

const cellPrompt = (text: Text, position: Cell["position"]): string =>
  text("placeholders/add-cell-text", "Add %1 text here", [
    text(`placeholders/add-cell-text-${position}`, position),
  ]);

function IntroPagesRow() {
  const { dispatch, text } = useApp();
  const offset = useEditedScript().info?.page?.offset ?? 0;
  const isLocked = Boolean(useQuery(":document/page-lock-level"));
  const [isEmptied, setEmptied] = useState(false);
  const label = text("format/intro-pages", "Intro pages");
  return (
    <SettingRow
      label={label}
      description={text("format/intro-pages-info", "No headers/footers, don't add to page count")}
    >
      {isLocked && (
        <span className="muted f8">
          {text("format/not-when-locked", "Not supported when pages are locked")}
        </span>
      )}
      <input
        type="number"
        className="field short-field"
        aria-label={label}
        min={0}
        max={MOST_INTRO_PAGES}
        disabled={isLocked}
        value={isLocked || isEmptied ? "" : String(offset)}
        onChange={({ target }) => {
          const number = wholeNumberIn(target.value);
          setEmptied(number === undefined);
          if (number !== undefined) dispatch(event(":scripts/set-intro-pages", { number }));
        }}
        onBlur={({ target }) => setEmptied(isOnlyAway(target) && isEmptied)}
      />
    </SettingRow>
  );
}

function CellRow({ section }: Pick<Cell, "section">) {
  const { dispatch, text } = useApp();
  const script = useEditedScript();
  const open = useQuery(":section-input/open");
  const label = section === "header" ? text("header", "Header") : text("footer", "Footer");
  return (
    <fieldset aria-label={label} className="header-cells">
      {sectionNames.map((position) => {
        const template = cellTemplate(script, { section, position });
        const prompt = <span className="strong-muted">{cellPrompt(text, position)}</span>;
        return (
          <button
            key={position}
            type="button"
            aria-pressed={open?.section === section && open.position === position}
            className={classes(`is-${position}`, templateClasses(template))}
            onClick={() => dispatch(event(":section-input/open", { section, pos: position }))}
          >
            <HeaderFooterField script={script} template={template} fallback={prompt} />
          </button>
        );
      })}
    </fieldset>
  );
}

function PlaceholderChips() {
  const { dispatch, text } = useApp();
  return (
    <div className="header-chips">
      {[...headerFooterPlaceholders]
        .filter(([, placeholder]) => !placeholder["no-button?"])
        .map(([token, { description, color = "blue" }]) => (
          <button
            key={token}
            type="button"
            className={`bg-${color}-10`}
            onClick={() => dispatch(event(":section-input/insert", token))}
          >
            {text(`placeholders/${token.slice(3, -3)}`, description)}
          </button>
        ))}
    </div>
  );
}

/** The one input of all cells, with its styles and placeholders. The cell is open while the focus is in here. */
function CellEditor() {
  const { dispatch, text } = useApp();
  const open = useQuery(":section-input/open") ?? {};
  const template = cellTemplate(useEditedScript(), open);
  const input = useRef<HTMLInputElement>(null);
  const close = () => dispatch(event(":section-input/close"));

  // biome-ignore lint/correctness/useExhaustiveDependencies: while somebody types, the input is ahead of the state
  useLayoutEffect(() => {
    const field = input.current!;
    field.value = open.value ?? "";
    if (!open.section) return;
    const at = open["cursor-offset"] ?? field.value.length;
    field.focus();
    field.setSelectionRange(at, at);
  }, [open["opened-at"], open.section, open.position]);
  useEffect(() => () => dispatch(event(":section-input/close")), [dispatch]);

  const reportCaret = ({ currentTarget }: SyntheticEvent<HTMLInputElement>) =>
    dispatch(event(":section-input/set-cursor", { "cursor-offset": currentTarget.selectionStart ?? 0 }));
  return (
    <fieldset
      className="header-editor"
      disabled={!open.section}
      onMouseDown={(press) => press.target === input.current || press.preventDefault()}
      onBlur={({ target, currentTarget, relatedTarget }) => {
        if (!currentTarget.contains(relatedTarget) && !isOnlyAway(target)) close();
      }}
    >
      <div className="flex-cc gap2">
        <StyleButtons
          styles={["bold?", "italic?", "underline?"]}
          format={template}
          onToggle={(style) => dispatch(event(":section-input/toggle-style", { style }))}
        />
        <input
          ref={input}
          autoComplete="off"
          aria-label={text("placeholders/cell-text", "Text of the cell")}
          placeholder={
            open.position
              ? cellPrompt(text, open.position)
              : text("placeholders/click-cell-to-edit", "Click on cell to edit")
          }
          className={classes("field mono truncate", templateClasses(template))}
          onSelect={reportCaret}
          onChange={(change) => {
            dispatch(event(":section-input/set-value", { value: change.target.value }));
            dispatch(event(":section-input/update-field"));
            reportCaret(change);
          }}
          onKeyDown={(key) => {
            if (key.key !== "Enter" && key.key !== "Escape") return;
            key.preventDefault();
            key.currentTarget.blur();
          }}
        />
      </div>
      <PlaceholderChips />
    </fieldset>
  );
}

export function HeadersPane() {
  const { dispatch, text } = useApp();
  const { info } = useEditedScript();
  const isOnFirstPage = info?.page?.["first-header-page"] === 0;
  const showsContinued = Boolean(info?.page?.["show-continued?"]);
  const { continued } = scriptWords[useQuery(":document/script-language")];
  return (
    <ScriptSettings>
      <NamedSwitchRow
        label={text("format/headers-on-first-page", "Show headers/footers on first page")}
        names={hideOrShow(text)}
        on={isOnFirstPage}
        onClick={() =>
          dispatch(
            event(":scripts/set-header-option", {
              option: ":first-header-page",
              value: isOnFirstPage ? 1 : 0,
            }),
          )
        }
      />
      <IntroPagesRow />
      <NamedSwitchRow
        label={`${text("format/show-continued", "Show page breaks within scene as ")}(${continued})`}
        names={hideOrShow(text)}
        on={showsContinued}
        onClick={() =>
          dispatch(
            event(":scripts/set-header-option", { option: ":show-continued?", value: !showsContinued }),
          )
        }
      />
      <div className="format-paper header-sketch">
        <CellRow section="header" />
        <CellEditor />
        <CellRow section="footer" />
      </div>
    </ScriptSettings>
  );
}

placeSettingsTab(":headers-footers", HeadersPane);
