import type { DraftPlaces } from "@client/analyzer/queries";
import { event } from "@client/core/loop/events";
import { query, question } from "@client/core/views/queries";
import { useApp, useQuery } from "@client/core/views/view";
import { Popover } from "@client/ui/overlays/Popover";
import { lastPageNumber } from "@model/document/analysis/page-label";
import type { PageSettings } from "@model/document/lines/headers-footers";
import { type KeyboardEvent, useLayoutEffect, useRef } from "react";
import "./go-to.css";

declare module "@client/core/views/queries" {
  interface Queries {
    /** As it is printed. */
    ":page/last-number": () => number | undefined;
  }
}

query(":page/last-number", () => ({
  inputs: [question(":analysis/places"), question(":page/settings")],
  derive: (places: DraftPlaces | undefined, settings: PageSettings | null | undefined) =>
    places && lastPageNumber(places, settings),
}));

const flag = ":page/go-to";

function NumberField() {
  const { dispatch, text } = useApp();
  const lastNumber = useQuery(":page/last-number");
  // It shows no pages, and so doesn't know how many there are.
  const lastPage = useQuery(":window/narrow?") ? undefined : lastNumber;
  const input = useRef<HTMLInputElement>(null);
  const isOpen = useQuery(":ui/toggled?", flag);
  // A layout effect, as the first digit may follow at once and must not land in the script.
  useLayoutEffect(() => {
    if (!isOpen) return;
    dispatch(event(":focus/blur"));
    input.current?.focus();
    input.current?.select();
    return () => dispatch(event(":focus/restore"));
  }, [dispatch, isOpen]);
  const go = (pressed: KeyboardEvent<HTMLInputElement>) => {
    if (pressed.key !== "Enter") return;
    // The text gets the keyboard back, and must not get this key with it.
    pressed.preventDefault();
    const { value: number } = pressed.currentTarget;
    dispatch(event(":focus/go-to", { number, "scene?": pressed.shiftKey }));
    dispatch(event(":ui/toggle-off", { flag }));
  };
  return (
    <label className="go-to">
      <span>
        {text("page/go-to", "Go to page or scene")}
        <small>Shift+Enter {text("page/for-scene", "for scene")}</small>
      </span>
      <input ref={input} type="text" autoComplete="off" defaultValue={lastPage} onKeyDown={go} />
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
