import type { Effects } from "@client/core/loop/effects";
import { event, handle } from "@client/core/loop/events";
import { editedScript, type Script } from "@client/core/records/script-records";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { query } from "@client/core/views/queries";
import { dict, type Path } from "@model/data";
import { marginSections, type sectionNames, type TemplateText } from "@model/document/lines/headers-footers";

export type Cell = {
  readonly section: "header" | "footer";
  readonly position: (typeof sectionNames)[number];
};
type CellStyle = "bold?" | "italic?" | "underline?";

/** Empty while no cell is open. */
type SectionInput = Partial<Cell> & {
  /** Another value makes the input take its text and caret from here. */
  readonly "opened-at"?: number;
  readonly value?: string;
  /** The text that was stored last, or stood there before. */
  readonly from?: string;
  readonly "cursor-offset"?: number;
};

declare module "@client/core/state/state" {
  interface EditState {
    readonly "section-input"?: { readonly "open?"?: SectionInput };
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":section-input/open": () => SectionInput | undefined;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    ":section-input/open": { readonly section: Cell["section"]; readonly pos: Cell["position"] };
    ":section-input/close": null;
    ":section-input/set-value": { readonly value: string };
    ":section-input/set-cursor": { readonly "cursor-offset": number };
    /** Puts a placeholder in at the caret. */
    ":section-input/insert": string;
    /** Stores the input's text in the open cell. */
    ":section-input/update-field": null;
    ":section-input/toggle-style": { readonly style: CellStyle };
    ":scripts/set-intro-pages": { readonly number: number };
    ":scripts/set-header-option": {
      readonly option: ":first-header-page" | ":show-continued?";
      readonly value: unknown;
    };
  }
}

const path = [":edit", ":section-input", ":open?"] as const;
export const MOST_INTRO_PAGES = 999;

query(":section-input/open", () => path);

/** As the pages show it, which for the page number is before anything is stored. */
export const cellTemplate = (
  script: Script | undefined,
  { section, position }: Partial<Cell>,
): TemplateText => (section && position && marginSections(script?.info?.page, section)[position]) || {};

const inputOf = (state: State): SectionInput => state.edit?.["section-input"]?.["open?"] ?? {};

const changeInput = (state: State, changes: SectionInput): Effects =>
  inputOf(state).section ? { "apply-ops": [setAt(path, { ...inputOf(state), ...changes })] } : {};

function savePage(
  state: State,
  changes: readonly (readonly [Path, unknown])[],
  typed: readonly (readonly [Path, string])[] = [],
): Effects {
  const id = editedScript(state)?.id;
  const onPage = <Value>(values: readonly (readonly [Path, Value])[]) =>
    dict(values.map(([below, value]): [Path, Value] => [[":page", ...below], value]));
  const given = { overrides: onPage(changes), "typed-from": onPage(typed) };
  return id
    ? {
        dispatch: [
          event(":scripts/update-info", { "script-id": id, ...given }),
          event(":undo/changed-beside", { what: ":headers" }),
        ],
      }
    : {};
}

/** `from` is what a typed text was before. */
function saveCell(state: State, values: TemplateText, from?: string): Effects {
  const { section, position } = inputOf(state);
  if (!section || !position) return {};
  const script = editedScript(state);
  const usual = script?.info?.page?.[section]?.[position] ? {} : cellTemplate(script, { section, position });
  return savePage(
    state,
    Object.entries({ ...usual, ...values }).map(([key, value]) => [
      [`:${section}`, `:${position}`, `:${key}`],
      value,
    ]),
    from === undefined ? [] : [[[`:${section}`, `:${position}`, ":t"], from]],
  );
}

handle(":section-input/open", ({ state, now }, { section, pos: position }) => {
  const value = cellTemplate(editedScript(state), { section, position }).t ?? "";
  return { "apply-ops": [setAt(path, { section, position, value, from: value, "opened-at": now })] };
});

handle(":section-input/close", () => ({ "apply-ops": [setAt(path, {})] }));
handle(":section-input/set-value", ({ state }, { value }) => changeInput(state, { value }));
handle(":section-input/set-cursor", ({ state }, caret) => changeInput(state, caret));

handle(":section-input/insert", ({ state, now }, inserted) => {
  const { value = "", "cursor-offset": at = value.length } = inputOf(state);
  return {
    ...changeInput(state, {
      value: value.slice(0, at) + inserted + value.slice(at),
      "cursor-offset": at + inserted.length,
      "opened-at": now,
    }),
    "dispatch-after": [event(":section-input/update-field")],
  };
});

handle(":section-input/update-field", ({ state }) => {
  const input = inputOf(state);
  const stored = cellTemplate(editedScript(state), input).t ?? "";
  if (input.value === stored) return;
  return { ...saveCell(state, { t: input.value }, input.from), ...changeInput(state, { from: input.value }) };
});

handle(":section-input/toggle-style", ({ state }, { style }) =>
  saveCell(state, { [style]: !cellTemplate(editedScript(state), inputOf(state))[style] }),
);

handle(":scripts/set-header-option", ({ state }, { option, value }) => savePage(state, [[[option], value]]));

handle(":scripts/set-intro-pages", ({ state }, { number }) =>
  savePage(state, [[[":offset"], Math.min(number, MOST_INTRO_PAGES)]]),
);
