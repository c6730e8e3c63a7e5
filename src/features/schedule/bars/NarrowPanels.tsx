import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { useWorkplace } from "@client/core/window/workplace";
import { IconButton } from "@client/ui/buttons/IconButton";
import { Modal } from "@client/ui/overlays/Modal";
import { useClose, useOpen } from "@client/ui/overlays/open-flag";
import { type MouseEvent, useState } from "react";
import { Inspector } from "../inspector/Inspector";
import { INSPECTOR_FLAG } from "../state";
import { VersionMenu } from "../versions/VersionMenu";
import { AllLists } from "./lists";

/** A narrow window has no sidebars, so the lists and the inspector open over it. */
export function NarrowPanels() {
  const { text } = useApp();
  const [showsLists, setShowsLists] = useState(false);
  const showsInspector = useOpen(INSPECTOR_FLAG);
  const closeInspector = useClose(INSPECTOR_FLAG);
  const panel = showsInspector ? "inspector" : showsLists ? "lists" : undefined;
  const isInspecting = useQuery(":schedule/inspected") !== undefined;
  const titles = {
    lists: text("schedule/views", "Views"),
    inspector: text("schedule/inspector", "Inspector"),
  };
  useWorkplace(showsInspector && titles.inspector);
  const close = () => {
    setShowsLists(false);
    closeInspector();
  };
  const closeOnChoice = ({ target }: MouseEvent) => (target as Element).closest(".schedule-entry") && close();
  return (
    <>
      <IconButton
        icon=":phosphor/list"
        size={20}
        aria-label={titles.lists}
        onClick={() => setShowsLists(true)}
      />
      <IconButton
        icon=":ui/inspector"
        size={20}
        color={isInspecting ? ":primary" : undefined}
        aria-label={titles.inspector}
        onClick={event(":ui/toggle-on", { flag: INSPECTOR_FLAG })}
      />
      <Modal open={panel !== undefined} shadowEvent={close} aria-labelledby="schedule-panel-title">
        {/* biome-ignore lint/a11y: the entries inside are buttons */}
        <div className="schedule-narrow-panel" onClick={closeOnChoice}>
          <header>
            <h2 id="schedule-panel-title">{panel && titles[panel]}</h2>
            {panel === "lists" && <VersionMenu />}
            <IconButton
              icon=":ui/close"
              size={20}
              className="ml-auto"
              aria-label={text("close", "Close")}
              onClick={close}
            />
          </header>
          <div>{panel === "lists" ? <AllLists /> : panel && <Inspector />}</div>
        </div>
      </Modal>
    </>
  );
}
