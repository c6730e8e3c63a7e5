import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { Bar } from "@client/editing/toolbar/Tool";
import { IconButton } from "@client/ui/buttons/IconButton";

/** Beside the toolbar of a note. */
export function ImageButton() {
  const { text } = useApp();
  const isOffered = useQuery(":ai/makes?", "pictures?");
  const isDocument = useQuery(":plumetta?");
  const isWanted = useQuery(":settings/value", [":image-generation?"]) || isDocument;
  const mayWrite = useQuery(":write-access?");
  const isRunning = useQuery(":ai.image-gen/loading?");
  const noteId = useQuery(":tfm/container-id");
  const id = useQuery(":tfm/paragraph-id");
  const note = useQuery(":paragraph-raw", noteId ?? "");
  if (!isOffered || !isWanted || !mayWrite || !id || !note || note["note-type"] === ":source-content")
    return null;
  const label = (
    <>
      {text("ai.image-gen/tooltip", "Generate an image based on the content of this paragraph.")}
      <br />
      {text("ai.image-gen/references", "Includes references to characters and locations.")}
    </>
  );
  return (
    <Bar>
      <IconButton
        keepFocus
        size={20}
        icon=":ui/sparkle"
        label={text("ai.image-gen/label", "AI Image")}
        tooltip={{ label, placement: ":left" }}
        loading={isRunning}
        onClick={event(":ai.image-gen/for-note", { "note-id": note.id, "paragraph-id": id })}
      />
    </Bar>
  );
}
