import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { Tool } from "./Tool";

/** A finger can't drag a selection past its paragraph, so buttons do it, or a tap where it shall end. */
export function SelectionEndTools() {
  const { text } = useApp();
  const id = useQuery(":selection/focus-id");
  const path = useQuery(":selection/order-path");
  const isMacro = useQuery(":selection/macro?");
  const tapSelects = Boolean(useQuery(":selection/click-selects?"));
  const whole = id && path && event(":selection/one", { "paragraph-id": id, "order-path": path });
  const extend = (direction: ":up" | ":down") => event(":selection/step", { direction });
  return (
    <span className="selection-ends flex justify-end">
      {isMacro ? (
        <Tool
          icon=":ui/close"
          label={text("selection/clear", "Clear selection")}
          onClick={event(":selection/clear")}
        />
      ) : (
        <Tool
          icon=":phosphor/paragraph"
          label={text("selection/paragraph", "Select paragraph")}
          onClick={whole}
        />
      )}
      <Tool
        icon=":things/cursor"
        label={text("selection/by-tapping", "Select up to a tap")}
        active={tapSelects}
        aria-pressed={tapSelects}
        onClick={event(":selection/toggle-click-selects")}
      />
      <Tool
        icon=":arrow/up"
        label={text("selection/up", "Move the selection's end up")}
        onClick={extend(":up")}
      />
      <Tool
        icon=":arrow/down"
        label={text("selection/down", "Move the selection's end down")}
        onClick={extend(":down")}
      />
    </span>
  );
}
