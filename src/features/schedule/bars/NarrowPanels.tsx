import { useApp, useQuery } from "@client/core/views/view";
import { IconButton } from "@client/ui/buttons/IconButton";
import { Modal } from "@client/ui/overlays/Modal";
import { type MouseEvent, useState } from "react";
import { Inspector } from "../inspector/Inspector";
import { VersionMenu } from "../versions/VersionMenu";
import { AllLists } from "./lists";

/** A narrow window has no sidebars, so the lists and the inspector open over it. */
export function NarrowPanels() {
  const { text } = useApp();
  const [panel, setPanel] = useState<"lists" | "inspector">();
  const isInspecting = useQuery(":schedule/inspected") !== undefined;
  const titles = {
    lists: text("schedule/views", "Views"),
    inspector: text("schedule/inspector", "Inspector"),
  };
  const close = () => setPanel(undefined);
  const closeOnChoice = ({ target }: MouseEvent) => (target as Element).closest(".schedule-entry") && close();
  return (
    <>
      <IconButton
        icon=":phosphor/list"
        size={20}
        aria-label={titles.lists}
        onClick={() => setPanel("lists")}
      />
      <IconButton
        icon=":ui/inspector"
        size={20}
        color={isInspecting ? ":primary" : undefined}
        aria-label={titles.inspector}
        onClick={() => setPanel("inspector")}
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
