import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { listKinds } from "@model/document/element-kinds";
import { Tool } from "./Tool";

/** For whoever has no Tab key. They are there while the caret is in a list. */
export function IndentTools() {
  const { text } = useApp();
  const id = useQuery(":selection/focus-id") ?? undefined;
  const kind = useQuery(":paragraph/kind", id);
  if (!kind || !listKinds.has(kind)) return null;
  return (
    <>
      <Tool
        icon=":format/indent-decrease"
        label={text("format/outdent", "Move list item out")}
        onClick={event(":selection/indent", { by: -1 })}
      />
      <Tool
        icon=":format/indent-increase"
        label={text("format/indent", "Move list item in")}
        onClick={event(":selection/indent", { by: 1 })}
      />
    </>
  );
}
