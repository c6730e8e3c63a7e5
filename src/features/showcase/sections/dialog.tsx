/*
 * Lays a delete prompt into the page as an ordinary block, by rendering the prompt itself with a
 * fixed request instead of dispatching an event to open it.
 */
import { NoAutoFocus } from "@client/ui/instance";
import type { PromptRequest } from "@client/ui/interface-state";
import { Prompt } from "@client/ui/overlays/PromptModal";
import { did } from "../samples/Sample";

export const title = "Dialog";
export const place = 50;
export const columns = 4;
export const isBare = true;

/**
 * The default value is the phrase asked for, broken off partway, so the prompt is seen with an
 * unfinished confirmation. The event under then only reports "Deleted" to the page head.
 */
const request: PromptRequest = {
  message: "Delete Script “Nine Marker Posts”",
  info: "Deleting your script is irreversible. We recommend archiving it instead.",
  "info-kind": ":warn",
  body: <p className="f7 muted">Please confirm by typing “delete Nine Marker Posts” below.</p>,
  "value-key": ":sample/confirmation",
  input: { "default-value": "delete Nine Ma" },
  "ok-label": "Delete",
  then: did("Deleted"),
};

export default function DialogSample() {
  return (
    <div className="dialog-sample">
      <NoAutoFocus value>
        <Prompt request={request} />
      </NoAutoFocus>
    </div>
  );
}
