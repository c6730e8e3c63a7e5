/*
 * Draws the path to the open script: its shared project, the script itself and, for a snapshot,
 * the draft it belongs to. `Breadcrumbs` waits for a script and then hands over to `ScriptCrumbs`,
 * which loads the project and its scripts. With more than one script there, the title becomes a
 * menu for switching between them. All names go through `nameOf`, so the menu and the crumbs agree
 * on what a script is called.
 */
import { event } from "@client/core/loop/events";
import {
  draftToOpen,
  type Script,
  scriptName,
  sharedProjectId,
  studentOf,
} from "@client/core/records/script-records";
import { topic } from "@client/core/routes/topics";
import type { Text } from "@client/core/views/translation";
import { useMayChangeScript } from "@client/core/views/use-may";
import { useApp, useQuery } from "@client/core/views/view";
import { IconButton } from "@client/ui/buttons/IconButton";
import { Icon } from "@client/ui/icons/Icon";
import { MenuButton } from "@client/ui/overlays/MenuButton";
import type { MenuItem } from "@client/ui/overlays/menu-item";
import { useOpen } from "@client/ui/overlays/open-flag";
import { classes } from "@client/ui/styles/colors";
import { useAnswers } from "@client/ui/use-answers";
import { lookup } from "@model/data";
import { isSnapshotTopic } from "../frame-queries";
import { newWindowIfHeld } from "../menu-entries";
import { Placed } from "../places";
import { useOpenScript } from "../use-open-script";
import { projectScripts } from "./script-lists";

/**
 * The menu, its button and `useOpen` share this flag. With different flags, `aria-expanded` would
 * no longer match the menu.
 */
const switcherFlag = ":nav-bar/switcher-open?";

const Slash = () => <span className="crumb-slash">/</span>;

/**
 * Gives undefined for a blank title instead of a substitute, so that callers can tell an unnamed
 * script and style it. The flag for a bible wins over whatever title the script has.
 */
const nameOf = (script: Script, text: Text): string | undefined => {
  if (script.info?.["bible?"]) return text("desk/bible-title", "Bible");
  return script.title?.trim() ? scriptName(script, text) : undefined;
};

/**
 * A menu of the project's scripts, with the open one among them and marked.
 */
function ScriptSwitcher({
  script,
  siblings,
}: {
  readonly script: Script;
  readonly siblings: readonly Script[];
}) {
  const { dispatch, navigate, text } = useApp();
  const isOpen = useOpen(switcherFlag);
  const itemOf = (each: Script): MenuItem | undefined => {
    // A script without a draft to open gives no menu item, since there would be nowhere to
    // navigate.
    const draftId = draftToOpen(each, undefined);
    // The first match wins: an open bible gets the check mark, not the bible's icon. An ordinary
    // script that isn't open gets no `icon` key at all.
    const icon =
      each.id === script.id
        ? ":ui/check"
        : each.info?.["bible?"]
          ? ":beats/bible"
          : each.info?.["schedule?"]
            ? ":phosphor/calendar"
            : undefined;
    return (
      draftId && {
        key: draftId,
        label: nameOf(each, text) ?? text("untitled", "Untitled"),
        // The copies of an assignment have one title until their students change it.
        description: studentOf(each),
        ...(icon && { icon }),
        "icon-color": each.id === script.id ? ":primary" : ":text",
        "on-click": navigate(topic(":drafts", draftId)),
      }
    );
  };
  return (
    <MenuButton
      popoverFlag={switcherFlag}
      anchorCorner="bottom left"
      menuCorner="top left"
      maxWidth={256}
      preventOverflow
      buttonClass="minw-0"
      items={siblings.map(itemOf)}
      button={
        <button
          type="button"
          className="crumb"
          aria-haspopup="menu"
          aria-expanded={isOpen}
          onClick={() => dispatch(event(":ui/toggle", { flag: switcherFlag }))}
        >
          <Title script={script} />
          <Icon icon=":caret/down" size={12} />
        </button>
      }
    />
  );
}

/**
 * Joins the name and the student, leaving out what is missing: "Essay" with the student Ann reads
 * "Essay – Ann", and without a student just "Essay". The class goes by `name`, before the
 * fallback, so a script really titled "Untitled" isn't styled as unnamed.
 */
function Title({ script }: { readonly script: Script }) {
  const { text } = useApp();
  const name = nameOf(script, text);
  return (
    <b className={classes("crumb-title", !name && "is-untitled")}>
      {[name ?? text("untitled", "Untitled"), studentOf(script)].filter(Boolean).join(" – ")}
    </b>
  );
}

/**
 * The last crumb while a snapshot is open; a click on it leads back to the draft.
 */
function SnapshotCrumb({ script }: { readonly script: Script }) {
  const { dispatch, text } = useApp();
  const id = useQuery(":edited-draft/id");
  const description = lookup(useQuery(":draft-infos/all"), id ?? "")?.description;
  // For a bible the crumb is plain text and no button. The check comes after the queries because
  // hooks mustn't be skipped between renders.
  if (script.info?.["bible?"]) return <b className="crumb-title">{text("desk/bible-title", "Bible")}</b>;
  // The draft whose id is the script's `master-id` has a fixed label; any other goes by its
  // description.
  return (
    <button
      type="button"
      className="crumb"
      onClick={(click) => dispatch(event(":snapshots/back-to-draft", newWindowIfHeld(click)))}
    >
      <b className="crumb-title">
        {id === script["master-id"] ? text("main-draft", "Main Draft") : description}
      </b>
    </button>
  );
}

/**
 * Decides which crumbs a script gets, and whether it can be switched or renamed from here.
 */
function ScriptCrumbs({ script }: { readonly script: Script }) {
  const { navigate, text } = useApp();
  const isSnapshot = isSnapshotTopic(useQuery(":topic"));
  const mayRename = useMayChangeScript();
  const projectId = sharedProjectId(script);
  // The hook takes a list, so a script outside of any shared project asks for an empty one rather
  // than skipping the call. `project` is then undefined, and the project's crumb is left out.
  const [project] = useAnswers(":projects", projectId ? [projectId] : []);
  // Depends on the line above: until the project has arrived, the list of ids is empty and the
  // title stays plain.
  const siblings = projectScripts(project, useAnswers(":scripts", project?.scripts ?? []));
  // A script without `info` counts as neither bible nor schedule, so it can be renamed like an
  // ordinary one.
  const { "bible?": isBible, "schedule?": isSchedule } = script.info ?? {};
  // The rename button needs a script with an id, the right to change it, and the present state on
  // screen rather than a snapshot. A bible is left out too, as `nameOf` would go on showing its
  // fixed name whatever the title.
  return (
    <>
      {project?.id && (
        <>
          <button type="button" className="crumb" onClick={navigate(topic(":desk", ":projects", project.id))}>
            <span className="truncate">{project.name}</span>
          </button>
          <Slash />
        </>
      )}
      <span className={classes("crumb", isSnapshot && "is-past")}>
        {siblings.length > 1 ? (
          <ScriptSwitcher script={script} siblings={siblings} />
        ) : (
          <Title script={script} />
        )}
        {script.id && !isBible && !isSchedule && !isSnapshot && mayRename && (
          <IconButton
            className="crumb-rename"
            keepFocus
            icon=":ui/edit"
            size={14}
            small
            tooltip={{ label: text("scripts/rename", "Rename script"), placement: ":bottom" }}
            onClick={event(":scripts/start-rename", { "script-id": script.id })}
          />
        )}
      </span>
      {isSchedule && <Placed at="schedule-crumb" />}
      {isSnapshot && (
        <>
          <Slash />
          <SnapshotCrumb script={script} />
        </>
      )}
    </>
  );
}

/** Where the open script lies, and the way to its neighbours. */
export function Breadcrumbs() {
  const script = useOpenScript();
  // A pending import hides the crumbs even if a script is there; two blanks with a slash hold
  // their place.
  const isImporting = useQuery(":pending-import?");
  return (
    <div className="crumbs">
      {script && !isImporting ? (
        <ScriptCrumbs script={script} />
      ) : (
        <>
          <span className="crumb-waiting" />
          <Slash />
          <span className="crumb-waiting" />
        </>
      )}
    </div>
  );
}
