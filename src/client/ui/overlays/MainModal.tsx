import { event } from "@client/core/loop/events";
import { useQuery } from "@client/core/views/view";
import type { Keyword } from "@model/data";
import type { ComponentType } from "react";
import { Modal } from "./Modal";
import { PromptModal } from "./PromptModal";
import "./main-modal-events";

const contents = new Map<Keyword | undefined, ComponentType>([[":prompt", PromptModal]]);

/** Registers what the main modal shows when it is opened with this component. */
export function mainModalContent(component: Keyword, view: ComponentType): void {
  contents.set(component, view);
}

/** The one modal that any feature opens by an event. Content that nobody brings leaves it closed. */
export function MainModal() {
  const modal = useQuery(":main-modal");
  const Content = contents.get(modal?.component);
  return (
    <Modal
      open={Boolean(modal?.["open?"] && Content)}
      zIndex={20001}
      aria-labelledby="ui-prompt-title"
      shadowColor={modal?.["shadow-color"]}
      shadowEvent={modal?.["shadow-event"] ?? event(":main-modal/close", { "shadow?": true })}
    >
      {Content && <Content />}
    </Modal>
  );
}
