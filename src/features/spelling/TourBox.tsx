import { type AppEvent, event } from "@client/core/loop/events";
import { isApplePlatform } from "@client/core/start/environment";
import { useApp, useQuery } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { Fragment, type KeyboardEvent, useLayoutEffect, useRef } from "react";
import type { Tour } from "./state";

const MOST_SUGGESTIONS = 5;
const PAUSE_MS = 100;

const stop = event(":spellcheck.tour/toggle");
const next = event(":spellcheck.tour/go-to", { step: 1 });
const learn = event(":spellcheck.tour/correct", { "learn?": true });
const correct = (index: number) => event(":spellcheck.tour/correct", { index });

function eventOfKey({ key, ctrlKey, metaKey }: KeyboardEvent, { current }: Tour): AppEvent | undefined {
  if (key === "ArrowLeft") return event(":spellcheck.tour/go-to", { step: -1 });
  if (key === "ArrowRight" || key === "Tab") return next;
  if (key === "Escape" || (key === "Enter" && !current)) return stop;
  if (key === "Enter") return ctrlKey || metaKey ? learn : correct(0);
  return /^[2-5]$/.test(key) ? correct(Number(key) - 1) : undefined;
}

function Choice({
  label,
  hint,
  run,
}: {
  readonly label: string;
  readonly hint: string;
  readonly run: AppEvent;
}) {
  const { dispatch } = useApp();
  return (
    <button type="button" className="tour-choice" onClick={() => dispatch(run)}>
      <span className="truncate">{label}</span>
      <kbd>{hint}</kbd>
    </button>
  );
}

function NoneFound() {
  const { text } = useApp();
  const hasFootnotes = Boolean(useQuery(":footnotes/ids")?.length);
  return (
    <p>
      {text("spellcheck/none-found", "No spelling mistakes found")}
      {hasFootnotes && <small>{text("spellcheck/no-footnotes", "Footnotes aren't checked.")}</small>}
      <small>Enter {text("spellcheck/to-exit", "to exit")}</small>
    </p>
  );
}

function Body({ tour: { "active?": isActive, current, suggestions } }: { readonly tour: Tour }) {
  const { text } = useApp();
  if (!isActive) return <p>{text("spellcheck/paused", "Spellcheck is paused")}</p>;
  if (!current) return <NoneFound />;
  return (
    // Each word has buttons of its own, so the second half of a double click doesn't count for the next one.
    <Fragment key={`${current.id} ${current.range[0]}`}>
      <p className="tour-word">{current.word}</p>
      {suggestions?.length === 0 && <p>{text("spellcheck/no-suggestions", "No suggestions")}</p>}
      {suggestions?.slice(0, MOST_SUGGESTIONS).map((label, index) => (
        <Choice key={label} label={label} hint={index === 0 ? "↵" : String(index + 1)} run={correct(index)} />
      ))}
      <Choice
        label={text("spellcheck/learn", "Learn")}
        hint={isApplePlatform ? "⌘↵" : "Ctrl+↵"}
        run={learn}
      />
    </Fragment>
  );
}

function Footer({ tour: { "active?": isActive, current } }: { readonly tour: Tour }) {
  const { text } = useApp();
  return (
    <footer>
      <SecondaryButton small onClick={stop}>
        {text("stop", "Stop")}
      </SecondaryButton>
      {isActive && <kbd className="mr-auto">Esc</kbd>}
      {isActive && current && <kbd>Tab</kbd>}
      {(!isActive || current) && (
        <SecondaryButton small onClick={isActive ? next : event(":spellcheck.tour/continue")}>
          {isActive ? text("next", "Next") : text("continue", "Continue")}
        </SecondaryButton>
      )}
    </footer>
  );
}

function Box({ tour }: { readonly tour: Tour }) {
  const { dispatch, text } = useApp();
  const keys = useRef<HTMLInputElement>(null);
  const isActive = tour["active?"];
  useLayoutEffect(() => {
    if (isActive) keys.current?.focus();
  }, [isActive]);
  const press = (pressed: KeyboardEvent) => {
    pressed.preventDefault();
    pressed.stopPropagation();
    const run = eventOfKey(pressed, tour);
    if (run) dispatch(run);
  };
  const pauseIfLeft = () => {
    if (keys.current && document.activeElement !== keys.current) dispatch(event(":spellcheck.tour/pause"));
  };
  const label = text("spellcheck/document", "Spellcheck document");
  return (
    <section
      aria-label={label}
      aria-live="polite"
      className="spelling-tour"
      onMouseDown={(down) => {
        down.preventDefault();
        down.stopPropagation();
      }}
    >
      <input
        ref={keys}
        aria-label={label}
        readOnly
        tabIndex={-1}
        onKeyDown={press}
        onBlur={() => setTimeout(pauseIfLeft, PAUSE_MS)}
      />
      <Body tour={tour} />
      <Footer tour={tour} />
    </section>
  );
}

export function TourBox() {
  const tour = useQuery(":spellcheck/tour");
  return tour ? <Box tour={tour} /> : null;
}
