import { type AppEvent, event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { LinkButton } from "@client/ui/buttons/buttons";
import { Icon } from "@client/ui/icons/Icon";
import { Switch } from "@client/ui/inputs/Switch";
import { classes } from "@client/ui/styles/colors";
import { type Keyword, lookup, nameOf } from "@model/data";
import { titleCase } from "@model/document/text-patterns";
import type { SlugKey } from "@model/schedule/row-values";
import {
  defaultSlugColor,
  defaultSlugColors,
  type SlugColors,
  slugColorOf,
  slugColorStyle,
  slugKeys,
} from "@model/schedule/views/slug-colors";
import { columnSpecsOf, type View, type ViewKind } from "@model/schedule/views/views";
import { useEffect, useId, useRef, useState } from "react";
import { columnHeader } from "../views/table-texts";
import { useMayWrite } from "../views/use-item";
import { kindOfMode } from "../views/view-state";

function Toggle({
  label,
  on,
  flip,
}: {
  readonly label: string;
  readonly on: unknown;
  readonly flip: AppEvent;
}) {
  const { dispatch } = useApp();
  const id = useId();
  return (
    <div className="flex-c justify-between gap2">
      <label htmlFor={id}>{label}</label>
      <Switch id={id} on={Boolean(on)} onClick={() => dispatch(flip)} />
    </div>
  );
}

const PRESETS_ID = "slug-color-presets";

function SlugColorRow({ slugKey, colors }: { readonly slugKey: SlugKey; readonly colors: SlugColors }) {
  const { dispatch } = useApp();
  const input = useRef<HTMLInputElement>(null);
  const style = slugColorStyle(lookup(colors, slugKey) ?? defaultSlugColor(slugKey));
  // React's own event comes with every move in the picker, and each would be an edit.
  useEffect(() => {
    const element = input.current!;
    const store = () =>
      dispatch(
        event(":schedule.views/set-slug-color", { "slug-key": slugKey, color: slugColorOf(element.value) }),
      );
    element.value = style.backgroundColor;
    element.addEventListener("change", store);
    return () => element.removeEventListener("change", store);
  }, [dispatch, slugKey, style.backgroundColor]);
  return (
    <label className="slug-color" style={style}>
      {titleCase(slugKey.map(nameOf).join(". "))}
      <input ref={input} type="color" list={PRESETS_ID} />
    </label>
  );
}

function SluglineColors({ colors }: { readonly colors: SlugColors }) {
  const { text } = useApp();
  return (
    <section>
      <div className="flex-c justify-between mb2">
        <h3 className="f7 semibold">{text("schedule/slugline-colors", "Slugline Colors")}</h3>
        <LinkButton fontSize="f8" onClick={event(":schedule.views/reset-slug-colors")}>
          {text("schedule/reset-colors", "Reset to defaults")}
        </LinkButton>
      </div>
      <div className="slug-colors">
        {slugKeys.map((key) => (
          <SlugColorRow key={key.join()} slugKey={key} colors={colors} />
        ))}
      </div>
      <datalist id={PRESETS_ID}>
        {slugKeys.map((key) => (
          <option key={key.join()} value={slugColorStyle(defaultSlugColor(key)).backgroundColor} />
        ))}
      </datalist>
    </section>
  );
}

/** The same colours as a tab of the settings. Choosing one turns the colouring on. */
export function SluglineColorsTab() {
  const view = useQuery(":schedule/view", kindOfMode(useQuery(":schedule/mode")));
  return (
    <fieldset disabled={!useMayWrite()}>
      <SluglineColors colors={view["slug-colors"] ?? defaultSlugColors} />
    </fieldset>
  );
}

function ColumnChips({ kind, view }: { readonly kind: ViewKind; readonly view: View }) {
  const { dispatch, text } = useApp();
  const [drag, setDrag] = useState<{ readonly col: Keyword; readonly over?: Keyword }>();
  const chip = (col: Keyword) => {
    const header = columnHeader(text, lookup(columnSpecsOf(kind), col)?.header ?? "");
    return (
      <li
        key={col}
        draggable
        className={classes("column-chip", drag?.col === col && "o-40", drag?.over === col && "is-over")}
        onDragStart={({ dataTransfer }) => {
          dataTransfer.setData("application/x-schedule-column", col);
          setDrag({ col });
        }}
        onDragEnter={() => setDrag(drag && { ...drag, over: col })}
        onDragOver={(over) => drag && over.preventDefault()}
        onDrop={() => drag && dispatch(event(":schedule.views/drop-col", { col: drag.col, target: col }))}
        onDragEnd={() => setDrag(undefined)}
      >
        <button
          type="button"
          aria-pressed={view["active-cols"].has(col)}
          onClick={() => dispatch(event(":schedule.views/toggle-col", { col }))}
        >
          {header}
        </button>
        <button
          type="button"
          aria-label={text("schedule/pin-column", "Pin %1", [header])}
          aria-pressed={view["pinned-cols"].has(col)}
          onClick={() => dispatch(event(":schedule.views/toggle-pin-col", { col }))}
        >
          <Icon
            icon={view["pinned-cols"].has(col) ? ":sidebar/pin-fill" : ":sidebar/pin"}
            size={10}
            noColor
          />
        </button>
      </li>
    );
  };
  return view["col-order"].length > 0 && <ul className="column-chips">{view["col-order"].map(chip)}</ul>;
}

export function ViewSettings({ kind }: { readonly kind: ViewKind }) {
  const { text } = useApp();
  const view = useQuery(":schedule/view", kind);
  const mode = useQuery(":schedule/mode");
  const colors = view["slug-colors"];
  return (
    <div className="schedule-view-settings">
      <h2 className="f6 semibold">{text("schedule/display-settings", "Display Settings")}</h2>
      {useMayWrite() && (
        <>
          {mode === ":board" && (
            <Toggle
              label={text("schedule/hide-setup-travel-banners", "Hide Setup/Travel time banners")}
              on={view["hide-setup-travel-banners?"]}
              flip={event(":schedule.views/toggle-hide-setup-travel-banners")}
            />
          )}
          {mode !== ":calendar" && (
            <Toggle
              label={text("schedule/display-location", "Display Set location")}
              on={view["show-set-location?"]}
              flip={event(":schedule.views/toggle-set-location")}
            />
          )}
          <Toggle
            label={text("schedule/display-slug-color", "Display Slug Color")}
            on={colors}
            flip={event(":schedule.views/toggle-slug-color")}
          />
          {colors && <SluglineColors colors={colors} />}
        </>
      )}
      <ColumnChips kind={kind} view={view} />
    </div>
  );
}
