import { type KeyboardEvent, useEffect, useRef } from "react";
import { event } from "../core/events";
import { useApp, useQuery } from "../core/view";
import { Popover } from "../ui/Popover";
import "./go-to.css";

const flag = ":page/go-to";

function NumberField() {
  const { dispatch, text } = useApp();
  const lastPage = (useQuery(":analysis/pages") ?? 0) + 1;
  const input = useRef<HTMLInputElement>(null);
  useEffect(() => input.current?.select(), []);
  const go = (pressed: KeyboardEvent<HTMLInputElement>) => {
    if (pressed.key !== "Enter") return;
    // The text gets the keyboard back, and must not get this key with it.
    pressed.preventDefault();
    const number = Number.parseInt(pressed.currentTarget.value, 10);
    dispatch(event(":focus/go-to", { number, "scene?": pressed.shiftKey }));
    dispatch(event(":ui/toggle-off", { flag }));
  };
  return (
    <label className="go-to">
      <span>
        {text("page/go-to", "Go to page or scene")}
        <small>Shift+Enter {text("page/for-scene", "for scene")}</small>
      </span>
      <input
        ref={input}
        type="number"
        min={0}
        max={lastPage}
        defaultValue={lastPage}
        onKeyDown={go}
        // biome-ignore lint/a11y/noAutofocus: the box opens for nothing else
        autoFocus
      />
    </label>
  );
}

/** Asks for the number of a page or a scene, in the lower right corner. */
export function GoToBox() {
  const corner = useRef<HTMLDivElement>(null);
  return (
    <>
      <div ref={corner} className="go-to-corner" />
      <Popover
        open={flag}
        anchor={corner}
        anchorCorner="top right"
        popoverCorner="bottom right"
        offset={[0, 0]}
        shadow
      >
        <NumberField />
      </Popover>
    </>
  );
}
