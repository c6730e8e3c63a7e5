/*
 * Shows a searchable list, a row of colours and the body of a tooltip, each laid open without the
 * control that would normally open it. Choosing or creating in the list is reported to the page
 * head by an event, while the colour is kept in local state.
 */
import { useApp } from "@client/core/views/view";
import { NoAutoFocus } from "@client/ui/instance";
import { FuzzyList } from "@client/ui/lists/FuzzyList";
import { TooltipBody } from "@client/ui/overlays/Tooltip";
import { PalettePicker } from "@client/ui/pickers/ColorPicker";
import type { Color } from "@client/ui/styles/colors";
import { useState } from "react";
import { scripts } from "../samples/records";
import { did } from "../samples/Sample";

export const title = "List and popover";
export const place = 40;
/**
 * List 2, Menu 3, Dialog 4 and Notices 3 add up to the twelve columns of the page.
 */
export const columns = 2;
export const isBare = true;

export default function ListSample() {
  // The list calls back with an item, so the handlers build the event from its label and dispatch
  // it themselves.
  const { dispatch } = useApp();
  // Starts on one of the six colours offered below, so that the picker opens with a choice marked.
  const [color, setColor] = useState<Color | undefined>("teal");
  return (
    <div className="flex-col items-start gap2p5">
      <NoAutoFocus value>
        <FuzzyList
          items={scripts}
          field=":label"
          width={210}
          initialLimit={3}
          maxResults={3}
          highlightMatches
          createNew
          createNoun="script"
          onSelect={({ label }) => dispatch(did(label))}
          onCreate={({ label }) => dispatch(did(`New ${label}`))}
          onDismiss={() => {}}
        />
      </NoAutoFocus>
      <PalettePicker
        color={color}
        onPick={setColor}
        palette={["red", "orange", "yellow", "green", "teal", "blue"]}
        horizontal
        noTopMargin
        className="panel pa2p5 gap2p5"
        style={{}}
      />
      <div className="dark-mode">
        <TooltipBody label="Focus mode" shortcut=":focus-mode" />
      </div>
    </div>
  );
}
