// What a script's row and its card have in common.

import { event } from "@client/core/loop/events";
import {
  displayTitle,
  draftToOpen,
  hasDraft,
  type Script,
  type ScriptId,
} from "@client/core/records/script-records";
import { topic, topicUrlPath } from "@client/core/routes/topics";
import { question } from "@client/core/views/queries";
import { useApp, useQuery } from "@client/core/views/view";
import { opensElsewhere } from "@client/core/window/new-window";
import { ShortcutHint } from "@client/ui/displays/ShortcutKeys";
import type { IconId } from "@client/ui/icons/Icon";
import { lookup } from "@model/data";
import type { DraftId } from "@model/document/paragraph";
import { roleAllows } from "@model/sharing/rights";
import type { DragEvent, MouseEvent } from "react";
import { UNTITLED } from "../lists/filtered-scripts";
import { scriptDrag } from "../projects/folder-drags";

export type ScriptItemProps = {
  readonly script: Script;
  /** Opens in place of the usual one. */
  readonly draftId?: DraftId;
  /** There are folders to drag it to. */
  readonly folders?: boolean | undefined;
};

export function scriptIcon(script: Script): IconId {
  if (script["archived?"]) return ":snapshots/archive";
  if (script.info?.["schedule?"]) return ":phosphor/calendar";
  return script.info?.["bible?"] ? ":beats/bible" : ":phosphor/file";
}

export const loadScript = (id: ScriptId) =>
  event(":remote/fetch", { remote: question(":scripts", id), path: [":scripts", id], "force?": true });

export function useScriptItem({ script, draftId: given, folders }: ScriptItemProps) {
  const { text } = useApp();
  const settings = useQuery(":settings");
  const isInProject = useQuery(":desk/tab") === ":projects";
  const projects = useQuery(":projects/all");
  const project = script["project-id"] ? lookup(projects, script["project-id"]) : undefined;
  const projectName = project?.name ?? script["project-name"];
  // In its project, a subtitle that is the project's name says nothing.
  const shown = {
    ...script,
    ...(isInProject && projectName === script.subtitle && { subtitle: null }),
    ...(script.title === UNTITLED && { title: null }),
  };
  const { id } = script;
  return {
    title: displayTitle(shown, text),
    projectName: isInProject ? undefined : projectName,
    draftId: given ?? draftToOpen(script, settings?.["last-draft-id"]),
    isLast: hasDraft(script, settings?.["last-draft-id"]),
    isPinned: [...(settings?.["pinned-script-ids"] ?? [])].some((pinned) => pinned === id),
    drag:
      folders && id && roleAllows(script.role, ":scripts/set-folder")
        ? { draggable: true, onDragStart: (drag: DragEvent<HTMLElement>) => scriptDrag(drag, id) }
        : {},
  };
}

type TitleProps = {
  readonly script: Script;
  readonly draftId: DraftId | undefined;
  readonly children: string;
};

/** The title is a link, which reaches over its whole row or card, under their other controls. */
export function ScriptTitle({ script, draftId, children }: TitleProps) {
  const { navigate, transition } = useApp();
  const isInApp = useQuery(":system/app?");
  const title = <span className="desk-title">{children}</span>;
  // Who can't bring it back would have no other way to it.
  const isPutAway = script["archived?"] && roleAllows(script.role, ":scripts/unarchive");
  if (isPutAway || !draftId) return title;
  const target = topic(":drafts", draftId);
  // An address would leave our own apps for the system's browser.
  if (isInApp)
    return (
      <button type="button" className="desk-opener" onClick={navigate(target)}>
        {title}
      </button>
    );
  const open = (click: MouseEvent) => {
    if (opensElsewhere(click)) return;
    click.preventDefault();
    transition(target);
  };
  // Its row is dragged, and not the address.
  return (
    <a className="desk-opener" href={topicUrlPath(target)} draggable={false} onClick={open}>
      {title}
    </a>
  );
}

export function ScriptBadges({ script, isLast }: { readonly script: Script; readonly isLast: boolean }) {
  const { text } = useApp();
  const isPlumetta = useQuery(":plumetta?");
  const isNarrow = useQuery(":window/narrow?");
  const episode = Number(script.info?.episode);
  const badge = episode > 0 ? `EP ${episode}` : script.info?.["bible?"] && text("desk/bible-title", "Bible");
  return (
    <>
      {badge && !isPlumetta && <span className="desk-badge">{badge}</span>}
      {isLast && !isNarrow && !script["archived?"] && (
        <ShortcutHint shortcut=":desk/open-last-script" small />
      )}
    </>
  );
}
