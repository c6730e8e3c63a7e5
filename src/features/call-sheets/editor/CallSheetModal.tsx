import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { keyChord, keyDescriptor } from "@client/core/window/pressed-key";
import { useWorkplace } from "@client/core/window/workplace";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { IconButton } from "@client/ui/buttons/IconButton";
import { MenuButton } from "@client/ui/overlays/MenuButton";
import { Modal } from "@client/ui/overlays/Modal";
import { classes } from "@client/ui/styles/colors";
import { treeItemIds } from "@model/call-sheets/palette";
import { useEffect, useMemo, useState } from "react";
import { BOX_ID, DesignerPage } from "../designer/DesignerPage";
import { ElementPanel } from "../designer/ElementPanel";
import { type Sheet, SheetContext } from "../elements/sheet-context";
import { useEditor, useProjectName } from "../queries";
import { OnelinerPage } from "../reports/Oneliner";
import { shownDayId } from "../state";
import { unsentSavesIn } from "./saving";
import { Toolbar, useIsLoading } from "./Toolbar";

const MODAL_ID = "call-sheet-modal";
const TITLE_ID = "call-sheet-title";
const close = event(":schedule.call-sheet/close-modal");

/** Also when nothing has the focus: the window's own undo would reach back to before the modal opened. */
function useOwnUndo(): void {
  const { dispatch } = useApp();
  useEffect(() => {
    const keyDown = (pressed: KeyboardEvent) => {
      const chord = keyChord(keyDescriptor(pressed)) ?? "";
      const target = pressed.target instanceof Element ? pressed.target : document.body;
      const isElsewhere = (target.closest("dialog")?.id ?? MODAL_ID) !== MODAL_ID;
      if (!/^Mod-(S-)?[ZY]$/.test(chord) || isElsewhere) return;
      pressed.stopPropagation();
      // What is typed there counts only once the field is left.
      if (target.matches("input")) return;
      pressed.preventDefault();
      dispatch(event(chord === "Mod-Z" ? ":schedule.call-sheet/undo" : ":schedule.call-sheet/redo"));
    };
    window.addEventListener("keydown", keyDown, true);
    return () => window.removeEventListener("keydown", keyDown, true);
  }, [dispatch]);
}

function useShownSheet(): Sheet {
  const { dispatch } = useApp();
  const dayId = useEditor(shownDayId);
  const projectName = useProjectName();
  const item = useQuery(":schedule/item", dayId ?? "");
  const day = item?.kind === ":schedule/day" ? item : undefined;
  const data = useQuery(":schedule.call-sheet/data", dayId ?? null, projectName);
  const rowIds = useEditor((editor) => treeItemIds(editor?.layout?.tree).join(" "));
  const presentIds = useQuery(":schedule.call-sheet/present-ids", dayId ?? null, rowIds);
  const boardId = useQuery(":schedule/board-id");
  const firstDate = useQuery(":schedule/settings", boardId)["shooting-date"];
  const isReadonly = useQuery(":readonly?");
  const isEditable = useEditor((editor) => Boolean(editor?.["editable?"]) && !isReadonly);
  const [isThere, templateId] = [data !== undefined, day?.["call-sheet-template-id"]];
  // biome-ignore lint/correctness/useExhaustiveDependencies: the handler reads these from the state
  useEffect(
    () => dispatch(event(":schedule.call-sheet/day-changed")),
    [dispatch, boardId, isThere, templateId],
  );
  return useMemo(
    () => ({
      day,
      data,
      "present-ids": presentIds,
      projectName,
      isEditable,
      date: data ? data.info.date : firstDate,
    }),
    [day, data, presentIds, projectName, isEditable, firstDate],
  );
}

function EditBar({ hasDay }: { readonly hasDay: boolean }) {
  const { text } = useApp();
  const isTemplate = useEditor((editor) => editor?.tab === ":template");
  if (useQuery(":readonly?") || !(hasDay || isTemplate)) return null;
  const editAs = {
    label: text("call-sheet/edit-as", "Edit as..."),
    "on-click": event(":schedule.call-sheet/prompt-save-as"),
  };
  return (
    <div className="call-edit-bar">
      <SecondaryButton transparent icon=":ui/edit" onClick={event(":schedule.call-sheet/edit")}>
        {text("edit", "Edit")}
      </SecondaryButton>
      {isTemplate && (
        <MenuButton icon=":phosphor/caret-down" aria-label={text("more", "More")} items={[editAs]} />
      )}
    </div>
  );
}

function SavingLine() {
  const { text } = useApp();
  const unsent = useQuery(":schedule.call-sheet/unsent");
  const isOffline = !useQuery(":connected?");
  const isUnsaved = useEditor((editor) => {
    const hasChanges = editor?.layout?.["changed?"] || unsentSavesIn(unsent, editor?.layout).length > 0;
    return Boolean(hasChanges && (isOffline || editor?.["unsaved?"]));
  });
  return (
    <p role="status" className={classes(isUnsaved && "is-unsaved")}>
      {isUnsaved
        ? text(
            "call-sheet/unsaved",
            "Your edits aren't saved yet. They are kept on this device until they are.",
          )
        : text("call-sheet/saved", "Your edits are saved automatically")}
    </p>
  );
}

function Designer() {
  const { text } = useApp();
  const sheet = useShownSheet();
  const isLoading = useIsLoading();
  const loadId = useEditor((editor) => editor?.["load-id"]);
  return (
    <SheetContext value={sheet}>
      <div className="call-view">
        {/* biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls by keys */}
        <section id={BOX_ID} className="call-box" aria-labelledby={TITLE_ID} tabIndex={0}>
          {isLoading && <span role="status" aria-label={text("loading", "Loading")} className="loader" />}
          {!isLoading && !sheet.isEditable && <EditBar hasDay={Boolean(sheet.day)} />}
          {!isLoading && <DesignerPage key={loadId} />}
        </section>
        <div className="call-saving">{sheet.isEditable && <SavingLine />}</div>
      </div>
      {sheet.isEditable && <ElementPanel />}
    </SheetContext>
  );
}

function OnelinerPreview() {
  const data = useQuery(
    ":schedule.call-sheet/oneliner-data",
    useQuery(":schedule/board-id") ?? null,
    useProjectName(),
  );
  const [openedAt] = useState(() => new Date());
  return (
    <div className="call-view">
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls by keys */}
      <section className="call-box" aria-labelledby={TITLE_ID} tabIndex={0}>
        <OnelinerPage data={data} createdAt={openedAt} />
      </section>
      <div className="call-saving" />
    </div>
  );
}

function Content() {
  const { text } = useApp();
  const isOneliner = useEditor((editor) => Boolean(editor?.["oneliner?"]));
  useOwnUndo();
  useWorkplace(text("call-sheet/title", "Call Sheet"));
  return (
    <div className="call-modal">
      <header>
        <h2 id={TITLE_ID}>
          {isOneliner ? text("oneliner/title", "One Line Schedule") : text("call-sheet/title", "Call Sheet")}
        </h2>
        <IconButton icon=":ui/close" size={20} aria-label={text("close", "Close")} onClick={close} />
      </header>
      <Toolbar isOneliner={isOneliner} />
      <div className="call-body">{isOneliner ? <OnelinerPreview /> : <Designer />}</div>
    </div>
  );
}

/** Asked for with the schedule, the templates are there when a sheet opens, also offline. */
function TemplatesAhead() {
  useQuery(":schedule.call-sheet/script-templates", useQuery(":current-script-id") ?? "");
  return null;
}

export function CallSheetModal() {
  const isSchedule = useQuery(":schedule/rendered?");
  const isOpen = useEditor(Boolean);
  return (
    <>
      {isSchedule && <TemplatesAhead />}
      <Modal id={MODAL_ID} open={isOpen} aria-labelledby={TITLE_ID} shadowEvent={close}>
        {isOpen && <Content />}
      </Modal>
    </>
  );
}
