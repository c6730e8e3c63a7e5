import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { IconButton } from "@client/ui/buttons/IconButton";
import { LoadingDots } from "@client/ui/displays/Dots";
import { Icon, type IconId } from "@client/ui/icons/Icon";
import { useOpen } from "@client/ui/overlays/open-flag";
import { classes } from "@client/ui/styles/colors";
import { lookup } from "@model/data";
import { flavourId } from "@model/product/build";
import { type ContainerType, searchContainers } from "@model/search/containers";
import { type KeyboardEvent, type MouseEvent, useEffect, useLayoutEffect, useRef } from "react";
import { AdvancedOptions } from "./AdvancedOptions";
import { Results } from "./Results";
import { PANEL_ID, removeHeadRoom } from "./reveal";
import { type InputName, OPEN_FLAG, REPLACE_FLAG, REPLACE_TEXT } from "./state";
import { useSearch } from "./use-search";

const HIDE_RESULTS = [":search", ":hide-results?"] as const;

type FieldProps = {
  readonly id: InputName;
  readonly icon: IconId;
  readonly label: string;
  readonly value: string;
  readonly onText: (text: string) => void;
  readonly onKeyDown?: (pressed: KeyboardEvent) => void;
  readonly "data-stored"?: boolean;
};

function Field({ icon, label, onText, onKeyDown, ...input }: FieldProps) {
  const { dispatch, text } = useApp();
  const hasOptions = useOpen(":search/advanced");
  const element = useRef<HTMLInputElement>(null);
  const request = useSearch("focus-request");
  // A layout effect: the first letter may follow at once, and must not land in the script.
  useLayoutEffect(() => {
    if (request?.input !== input.id) return;
    element.current?.focus();
    if (request["select?"]) element.current?.select();
  }, [request, input.id]);
  return (
    <label className="search-field">
      <Icon icon={icon} size={16} color=":muted" />
      <input
        {...input}
        ref={element}
        className="bare-input"
        type="text"
        aria-label={label}
        placeholder={label}
        autoComplete="off"
        spellCheck={false}
        aria-keyshortcuts="F6"
        aria-description={text("search/key-to-panel", "F6 leads to the options and results")}
        onFocus={() => dispatch(event(":focus/blur"))}
        onKeyDown={(pressed) => {
          // Tab goes through the groups of results.
          if (pressed.key === "F6") {
            pressed.preventDefault();
            const { currentTarget: field } = pressed;
            const controls = document.querySelectorAll<HTMLElement>(`#${PANEL_ID} button:enabled`);
            [...controls]
              .find((each) => field.compareDocumentPosition(each) & Node.DOCUMENT_POSITION_FOLLOWING)
              ?.focus();
          }
          if (pressed.key !== "Escape" || hasOptions) return onKeyDown?.(pressed);
          // Before a comment among the hits, which was opened last.
          pressed.preventDefault();
          pressed.stopPropagation();
          dispatch(event(":search/close"));
        }}
        onChange={({ target }) => onText(target.value)}
      />
    </label>
  );
}

function FindRow({ showsList, canReplace }: { readonly showsList: boolean; readonly canReplace: boolean }) {
  const { dispatch, text } = useApp();
  const isSchedule = useQuery(":drafts/schedule?");
  const isReplacing = useOpen(REPLACE_FLAG);
  const step = ({ key, shiftKey }: KeyboardEvent) => {
    if (key === "Enter") dispatch(event(":search/next-result", { "prev?": shiftKey }));
  };
  return (
    <div className="search-row">
      <Field
        id="search-input"
        icon=":sidebar/search"
        label={
          isSchedule
            ? text("search/find-in-comments", "Find in comments...")
            : text("search/find-in-document", "Find in text...")
        }
        value={useSearch("starting-soon") ?? ""}
        onText={(term) => dispatch(event(":search/set-term", { term }))}
        onKeyDown={step}
      />
      <AdvancedOptions />
      {canReplace && (
        <button
          type="button"
          className="search-disclosure"
          aria-expanded={isReplacing}
          onClick={() => dispatch(event(":search/toggle-replace"))}
        >
          {text("search/replace", "Replace")}
          <Icon icon=":caret/down" size={14} noColor />
        </button>
      )}
      <IconButton
        icon=":beats/list"
        size={18}
        keepFocus
        color={showsList ? ":primary" : ":muted"}
        tooltip={
          showsList
            ? text("search/hide-results", "Hide results list")
            : text("search/show-results", "Show results list")
        }
        onClick={event(":settings/set", { p: HIDE_RESULTS, v: showsList })}
      />
      <IconButton
        icon=":ui/close"
        size={18}
        tooltip={text("close", "Close")}
        onClick={event(":search/close")}
      />
    </div>
  );
}

function ReplaceRow() {
  const { dispatch, text } = useApp();
  const isEmpty = useSearch("filtered")?.rows.every(({ parent }) => parent["fixed?"]) ?? true;
  return (
    <div className="search-row is-replace">
      <Field
        id="replace-input"
        icon=":arrow/bend-down-right"
        label={text("search/replace-with", "Replace with...")}
        value={String(useQuery(":ui/setting-value", REPLACE_TEXT) ?? "")}
        onText={(value) => dispatch(event(":ui/set-value", { setting: REPLACE_TEXT, value }))}
        // Whoever has replaced takes that back from here, and else what they have typed.
        data-stored={Boolean(useSearch("written")?.length)}
      />
      <SecondaryButton fontSize="f7" disabled={isEmpty} onClick={event(":search/replace-one")}>
        {text("search/replace-one", "Replace One")}
      </SecondaryButton>
      <SecondaryButton fontSize="f7" disabled={isEmpty} onClick={event(":search/replace-all")}>
        {text("search/replace-all", "Replace All")}
      </SecondaryButton>
    </div>
  );
}

const keepKeyboard = (press: MouseEvent) => press.preventDefault();

function Tab({ tab, label }: { readonly tab: ContainerType | null; readonly label: string }) {
  const { dispatch } = useApp();
  const counts = useSearch("filtered")?.["tab-counts"];
  const count = tab && lookup(counts, tab);
  const isActive = (useSearch("active-tab") ?? null) === tab;
  const button = useRef<HTMLButtonElement>(null);
  // Their row may be wider than the panel.
  useEffect(() => {
    if (isActive) button.current?.scrollIntoView({ block: "nearest", inline: "nearest" });
  }, [isActive]);
  return (
    <button
      ref={button}
      type="button"
      role="tab"
      aria-selected={isActive}
      onMouseDown={keepKeyboard}
      onClick={() => dispatch(event(":search/set-tab", { tab }))}
    >
      <span className="search-tab-label">{label}</span>
      {count ? <span className="search-count">{count}</span> : null}
    </button>
  );
}

function Counter({ showsList }: { readonly showsList: boolean }) {
  const { text } = useApp();
  const isLoading = useSearch("loading?");
  const total = useSearch("filtered")?.["hit-count"] ?? 0;
  const selected = useSearch("selected") ?? 0;
  const arrow = { size: 16, small: true, keepFocus: true, disabled: total === 0 };
  if (isLoading) return <div className="search-counter">{!showsList && <LoadingDots small />}</div>;
  return (
    <div className="search-counter">
      <span role="status">{total > 0 && text("count-x-of-n", "%1 of %2", [selected + 1, total])}</span>
      <IconButton
        {...arrow}
        icon=":chevron/up"
        tooltip={text("search/previous", "Previous result")}
        onClick={event(":search/next-result", { "prev?": true })}
      />
      <IconButton
        {...arrow}
        icon=":chevron/down"
        tooltip={text("search/next", "Next result")}
        onClick={event(":search/next-result")}
      />
    </div>
  );
}

function Panel() {
  const { text } = useApp();
  const isNarrow = useQuery(":window/narrow?");
  // On a phone the list would leave no page, so it waits to be asked for.
  const showsList = !(useQuery(":settings/value", HIDE_RESULTS) ?? isNarrow);
  const [term, replaced] = [useSearch("starting-soon"), useSearch("replaced-count")];
  const hasAsked = Boolean(term) || typeof replaced === "number";
  const hasHits = Boolean(useSearch("filtered")?.["hit-count"]);
  // Without hits there is a line that says so, or what was replaced.
  const showsLine = !useSearch("loading?") && !hasHits;
  // A schedule has no text: only its comments are found.
  const isSchedule = useQuery(":drafts/schedule?");
  const canReplace = useQuery(":write-access?") === true && !isSchedule;
  const isReplacing = useOpen(REPLACE_FLAG) && canReplace;
  useEffect(() => () => removeHeadRoom(document), []);
  return (
    <search
      id={PANEL_ID}
      className={classes("search-panel", showsList && hasAsked && "has-list")}
      onMouseDown={(press) => press.stopPropagation()}
    >
      <FindRow showsList={showsList} canReplace={canReplace} />
      {isReplacing && <ReplaceRow />}
      <div className="search-places">
        {!isSchedule && (
          <div role="tablist" className="search-tabs">
            <Tab tab={null} label={text("search/all", "All")} />
            {searchContainers(flavourId).map(({ type, label }) => (
              <Tab key={type} tab={type} label={text(...label)} />
            ))}
          </div>
        )}
        <Counter showsList={showsList} />
      </div>
      {(showsList || showsLine) && hasAsked && <Results />}
    </search>
  );
}

export const SearchPanel = () => (useOpen(OPEN_FLAG) ? <Panel /> : null);
