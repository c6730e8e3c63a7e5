import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { LinkButton, PrimaryButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { DialogButtons } from "@client/ui/overlays/DialogButtons";
import { Modal } from "@client/ui/overlays/Modal";
import { Select } from "@client/ui/pickers/Select";
import { useDerived } from "@features/schedule/views/use-item";
import { useDayChoices, useIsDesktop } from "../queries";
import { Tabs } from "../Tabs";
import type { ReportKind } from "./export-modal-events";

const TITLE_ID = "schedule-export-title";
const HINT = ":schedule/distribution-desktop-hint";
const close = event(":schedule/close-export-modal");

function DesktopHint() {
  const { text } = useApp();
  if (useQuery(":ui/seen?", HINT)) return null;
  return (
    <div className="schedule-export-hint">
      {text("schedule/distribution-desktop-hint", "Distribution is only available in the desktop app")}
      <LinkButton fontSize="f7" className="self-end" onClick={event(":ui/mark-seen", { item: HINT })}>
        {text("hint/dismiss", "Don't show this hint again")}
      </LinkButton>
    </div>
  );
}

function ExportForm() {
  const { text, dispatch } = useApp();
  const modal = useQuery(":schedule/export-modal");
  const days = useDayChoices();
  const isDesktop = useIsDesktop();
  const isReadonly = useQuery(":readonly?");
  const selectedId = useQuery(":schedule/inspected")?.id;
  const selectedDayId = useDerived(selectedId)["day-id"] ?? selectedId;
  if (!modal) return null;

  const kind = modal.tab;
  const mayHaveAllDays = kind === ":shot-list" || kind === ":storyboard";
  const needsDay = kind === ":call-sheet" || kind === ":sides";
  const wantedId = modal["day-id"] ?? (needsDay ? selectedDayId : undefined);
  const dayId = kind === ":oneliner" ? undefined : days.find(({ value }) => value === wantedId)?.value;
  const target = { "day-id": dayId };
  const lacksDay = needsDay && !dayId;
  const mayDistribute = isDesktop || kind === ":sides";
  const allDays = text("schedule/all-days", "All days");
  const tabs: readonly (readonly [ReportKind, string])[] = [
    [":call-sheet", text("call-sheet/title", "Call Sheet")],
    [":oneliner", text("schedule/one-line-schedule", "One Line Schedule")],
    [":shot-list", text("schedule/shot-list", "Shot List")],
    [":storyboard", text("schedule/storyboard", "Storyboard")],
    [":sides", text("schedule/sides", "Sides")],
  ];
  return (
    <div className="dialog-card schedule-export">
      <h2 id={TITLE_ID}>{text("export", "Export")}</h2>
      <Tabs
        tabs={tabs}
        current={kind}
        onPick={(tab) => dispatch(event(":schedule/export-modal-set-tab", { tab }))}
      />
      {!mayDistribute && !isReadonly && <DesktopHint />}
      <div className="schedule-export-day">
        {text("schedule/day", "Day")}
        <Select
          aria-label={text("schedule/day", "Day")}
          fuzzySearch
          className="w-100"
          triggerClass="w-100"
          entries={mayHaveAllDays ? [{ label: allDays }, ...days] : days}
          activeValue={dayId}
          activeLabel={needsDay ? text("schedule/select-a-day", "Select a day...") : allDays}
          disabled={kind === ":oneliner"}
          onSelect={({ value }) =>
            dispatch(
              event(":schedule/export-modal-set-day", {
                "day-id": days.find((day) => day.value === value)?.value,
              }),
            )
          }
        />
      </div>
      <DialogButtons>
        <PrimaryButton disabled={lacksDay} onClick={event(":schedule/export-modal-export", target)}>
          {text("export", "Export")}
        </PrimaryButton>
        {!isReadonly && (
          <SecondaryButton
            disabled={lacksDay || !mayDistribute}
            onClick={event(":schedule/export-modal-distribute", target)}
          >
            {text("distribute", "Distribute")}
          </SecondaryButton>
        )}
        {kind !== ":sides" && (
          <SecondaryButton disabled={lacksDay} onClick={event(":schedule/export-modal-preview", target)}>
            {kind === ":oneliner" || isReadonly ? text("preview", "Preview") : text("edit", "Edit")}
          </SecondaryButton>
        )}
        <SecondaryButton onClick={close}>{text("cancel", "Cancel")}</SecondaryButton>
      </DialogButtons>
    </div>
  );
}

export const ExportModal = () => (
  <Modal open={Boolean(useQuery(":schedule/export-modal"))} aria-labelledby={TITLE_ID} shadowEvent={close}>
    <ExportForm />
  </Modal>
);
