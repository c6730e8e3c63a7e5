/*
 * Provides the play button beside a paragraph and the toolbar button that turns the table read on
 * and off. The paragraph being read gets a wash and a button that follows the play status; while
 * the table read is on, the paragraph with the caret gets a button to start from there.
 */
import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import type { AtParagraph } from "@client/page/places";
import { IconButton } from "@client/ui/buttons/IconButton";
import { ToolbarButton } from "@client/ui/buttons/ToolbarButton";
import type { ParagraphId } from "@model/document/rich-text";
import { hidesScript } from "@model/merge/shown-part";
import { useRead } from "./queries";

/**
 * An undefined status counts as stopped, through the default in PlayButton, so BeingRead can pass
 * on what it reads even before there is a status.
 */
type Look = { readonly id: ParagraphId; readonly status?: ":loading" | ":playing" | ":stopped" | undefined };

function PlayButton({ id, status = ":stopped" }: Look) {
  const { text } = useApp();
  const isStopped = status === ":stopped";
  const icons = {
    ":stopped": ":phosphor/play",
    ":loading": ":phosphor/user-sound",
    ":playing": ":phosphor/pause",
  } as const;
  // Stopping the press here keeps it from the mouse handlers of the elements around the button.
  return (
    <span className="table-read-gutter" onMouseDown={(press) => press.stopPropagation()} role="none">
      <IconButton
        small
        keepFocus
        size={18}
        icon={icons[status]}
        tooltip={
          isStopped
            ? text("table-read/play-from", "Read from here")
            : text("table-read/pause-here", "Pause reading")
        }
        onClick={
          isStopped ? event(":table-read/play-from", { "paragraph-id": id }) : event(":table-read/stop")
        }
      />
    </span>
  );
}

function BeingRead({ id }: Look) {
  return (
    <>
      <span className="table-read-wash" />
      <PlayButton id={id} status={useRead("play-status")} />
    </>
  );
}

/**
 * The caret query sits in its own component, so paragraphs do not follow the caret while the table
 * read is off.
 */
const AtCaret = ({ id }: Look) => (useQuery(":focus-pos", id) ? <PlayButton id={id} /> : null);

/** In every drawn paragraph, so it follows nothing that changes from clip to clip but its own mark. */
export function GutterButton({ id, orderPath }: AtParagraph) {
  const isCurrent = useQuery(":table-read/current?", id);
  const isOn = useRead("on?");
  // Checked first, so the current paragraph keeps its mark at any depth and even when the table
  // read is off; the caret button needs an orderPath of exactly two entries.
  if (isCurrent) return <BeingRead id={id} />;
  return isOn && orderPath.length === 2 ? <AtCaret id={id} /> : null;
}

export function TableReadControl() {
  const { text } = useApp();
  const isWanted = useQuery(":settings/value", [":table-reads?"]);
  const isOffered = useQuery(":feature-enabled?", ":table-read");
  const isOn = Boolean(useRead("on?"));
  const parts = useQuery(":edited-draft")?.info?.["excerpt-config"];
  // The user's setting, the feature flag and a draft that does not hide the script are all needed
  // for the button to show.
  if (!isWanted || !isOffered || hidesScript(parts)) return null;
  return (
    <ToolbarButton
      icon=":phosphor/user-sound"
      active={isOn}
      tooltip={text("table-read", "Table Read")}
      onClick={event(":table-read/toggle")}
    />
  );
}
