import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { placeOverEditor } from "@client/shell/places";
import { IconButton } from "@client/ui/buttons/IconButton";
import { Icon } from "@client/ui/icons/Icon";
import { useEscape } from "@client/ui/overlays/escape";
import { useOpen } from "@client/ui/overlays/open-flag";
import { classes } from "@client/ui/styles/colors";
import { useEffect } from "react";

const exit = event(":drunk-mode/exit", {});

/** Menus and touch keyboards take text back without a key. */
function useForwardOnly(): void {
  const { dispatch } = useApp();
  useEffect(() => {
    const listening = new AbortController();
    const early = { capture: true, signal: listening.signal };
    function block(happened: Event, reason?: ":deleted"): void {
      happened.preventDefault();
      happened.stopPropagation();
      dispatch(event(":drunk-mode/intercepted", { reason }));
    }
    const takesBack = ({ inputType, isComposing }: InputEvent) =>
      !isComposing && /^(delete|history)/.test(inputType);
    window.addEventListener("cut", (cut) => block(cut, ":deleted"), early);
    window.addEventListener("beforeinput", (input) => takesBack(input) && block(input, ":deleted"), early);
    for (const name of ["drop", "contextmenu"]) window.addEventListener(name, (each) => block(each), early);
    return () => listening.abort();
  }, [dispatch]);
}

const Strokes = ({ typed }: { readonly typed: readonly string[] }) => (
  <div aria-hidden className="drunk-strokes">
    {typed.map((stroke, index) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: a stroke has nothing but its place
      <span key={index} style={{ opacity: 1 - (typed.length - index) / 10 }}>
        {stroke === "Enter" ? <Icon icon=":ui/return" size={48} /> : stroke}
      </span>
    ))}
    <span className="drunk-caret">|</span>
  </div>
);

function ExitBar() {
  const { text } = useApp();
  const hasEdits = useQuery(":ai/enabled?");
  return (
    <div className="drunk-bar">
      {hasEdits && (
        <IconButton
          icon=":snapshots/merge"
          tooltip={{ label: text("drunk-mode/exit-and-review", "Exit & Review change"), placement: ":left" }}
          onClick={event(":drunk-mode/exit", { "open-merge?": true })}
        />
      )}
      <IconButton
        icon=":ui/close"
        tooltip={{ label: text("drunk-mode/exit", "Exit drunk mode"), placement: ":left" }}
        onClick={exit}
      />
    </div>
  );
}

function OpenOverlay() {
  const { dispatch, text } = useApp();
  const mode = useQuery(":drunk-mode") ?? {};
  useForwardOnly();
  useEscape(true, () => dispatch(exit));
  const messages = {
    ":deleted": text("drunk-mode/no-deleting", "Don't worry about typos, keep going..."),
    ":moved": text("drunk-mode/no-moving", "No going back, keep going..."),
  };
  const reason = mode["nop-reason"];
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the keyboard is in the text already
    <section
      aria-label={text("commands/Drunk mode", "Drunk mode")}
      className={classes("drunk-overlay", mode["nop?"] && "is-blocked")}
      onMouseDown={(press) => press.preventDefault()}
      onClick={() => dispatch(event(":focus/last-paragraph"))}
    >
      <ExitBar />
      <span className={mode["nop?"] ? undefined : "o-0"}>
        <Icon icon=":phosphor/prohibit" size={32} />
      </span>
      <Strokes typed={mode.typed ?? []} />
      <p role="status" className={mode["idle?"] ? undefined : "o-0"}>
        {reason ? messages[reason] : text("keep-writing", "Keep writing...")}
      </p>
    </section>
  );
}

placeOverEditor(() => (useOpen(":drunk-mode") ? <OpenOverlay /> : null));
