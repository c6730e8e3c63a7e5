import { event } from "@client/core/loop/events";
import { query, question } from "@client/core/views/queries";
import { useApp, useQuery } from "@client/core/views/view";
import { kindLabel } from "@client/editing/toolbar/ElementChooser";
import { Icon } from "@client/ui/icons/Icon";
import { Checkbox } from "@client/ui/inputs/Checkbox";
import { useOpen } from "@client/ui/overlays/open-flag";
import { Popover } from "@client/ui/overlays/Popover";
import { classes } from "@client/ui/styles/colors";
import { lookup, type Path, values } from "@model/data";
import type { ElementChoice } from "@model/document/element-kinds";
import { elementChoices } from "@model/document/kinds-by-template";
import type { Document } from "@model/document/paragraph";
import { flavourId } from "@model/product/build";
import { useRef } from "react";
import { useSearch } from "./use-search";

declare module "@client/core/views/queries" {
  interface Queries {
    ":search/element-kinds": () => readonly ElementChoice[];
  }
}

query(":search/element-kinds", () => ({
  inputs: [question(":document")],
  derive: (document: Document | undefined) => elementChoices(document, flavourId),
}));

const flag = ":search/advanced";

type OptionProps = {
  readonly label: string;
  readonly path: Path;
  readonly isTicked: boolean | undefined;
  /** The hits stay the same. */
  readonly isQuiet?: boolean;
};

function Option({ label, path, isTicked, isQuiet }: OptionProps) {
  const { dispatch } = useApp();
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the box is a button
    <label className="search-option">
      {label}
      <Checkbox
        status={isTicked ? ":checked" : ":unchecked"}
        onClick={() => dispatch(event(":search/toggle-setting", { path, "dont-refresh-search?": isQuiet }))}
      />
    </label>
  );
}

function Elements() {
  const { text } = useApp();
  const skipped = useSearch("skip-elements");
  const choices = useQuery(":search/element-kinds");
  return (
    <>
      <h3>{text("search/elements", "Elements")}</h3>
      <div className="search-elements">
        {choices.map(({ kind, label }) =>
          label ? (
            <Option
              key={kind}
              label={kindLabel(text, { kind, label })}
              path={[":skip-elements", kind]}
              isTicked={!lookup(skipped, kind)}
            />
          ) : null,
        )}
      </div>
    </>
  );
}

export function AdvancedOptions() {
  const { dispatch, text } = useApp();
  const button = useRef<HTMLButtonElement>(null);
  const matchesCase = useSearch("match-case?");
  const isWhole = useSearch("whole-word?");
  const keepsCase = useSearch("keep-replacement-case?");
  const skipsAny = [...values(useSearch("skip-elements"))].some(Boolean);
  const isDocument = useQuery(":plumetta?");
  return (
    <>
      <button
        ref={button}
        type="button"
        className={classes(
          "search-disclosure",
          (matchesCase || isWhole || keepsCase || skipsAny) && "is-changed",
        )}
        aria-haspopup="dialog"
        aria-expanded={useOpen(flag)}
        onClick={() => dispatch(event(":ui/toggle", { flag }))}
      >
        {text("search/advanced", "Advanced")}
        <Icon icon=":caret/down" size={14} noColor />
      </button>
      <Popover open={flag} anchor={button} anchorCorner="bottom right" popoverCorner="top right" shadow>
        <div className="search-options">
          <Option
            label={text("search/match-case", "Match case")}
            path={[":match-case?"]}
            isTicked={matchesCase}
          />
          <Option
            label={text("search/whole-words", "Match whole words only")}
            path={[":whole-word?"]}
            isTicked={isWhole}
          />
          <Option
            label={text("search/preserve-case", "Preserve case on replace")}
            path={[":keep-replacement-case?"]}
            isTicked={!keepsCase}
            isQuiet
          />
          {!isDocument && <Elements />}
        </div>
      </Popover>
    </>
  );
}
