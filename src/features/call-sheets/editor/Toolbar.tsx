import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { PrimaryButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { IconButton } from "@client/ui/buttons/IconButton";
import { SegmentedChoice, Select } from "@client/ui/pickers/Select";
import { builtInTemplate } from "@model/call-sheets/records";
import { lookup } from "@model/data";
import { useDayChoices, useEditor, useIsDesktop } from "../queries";
import { type EditorTab, shownDayId } from "../state";

export const useIsLoading = (): boolean =>
  useEditor((editor) => !editor?.["oneliner?"] && (!editor?.layout || Boolean(editor.creating)));

const useTemplateId = () => useEditor((editor) => editor?.layout?.["template-id"]);

function DaySelect() {
  const { text, dispatch } = useApp();
  const days = useDayChoices();
  const dayId = useEditor(shownDayId);
  const isLoading = useIsLoading();
  const position = days.findIndex(({ value }) => value === dayId);
  const open = (wanted: unknown) => {
    const day = days.find(({ value }) => value === wanted && value !== dayId);
    if (day) dispatch(event(":schedule.call-sheet/open-modal", { "day-id": day.value }));
  };
  const stepper = (by: number, icon: "left" | "right", label: string) => {
    const day = position < 0 ? undefined : days[position + by];
    return (
      <IconButton
        icon={`:phosphor/caret-${icon}`}
        size={16}
        tooltip={label}
        disabled={isLoading || !day}
        onClick={() => open(day?.value)}
      />
    );
  };
  return (
    <div className="flex-c gap1">
      <Select
        compact
        aria-label={text("schedule/day", "Day")}
        className="call-select"
        entries={days}
        activeValue={position < 0 ? undefined : dayId}
        activeLabel={text("call-sheet/select-day", "Select day...")}
        disabled={isLoading}
        onSelect={({ value }) => open(value)}
      />
      {stepper(-1, "left", text("previous", "Previous"))}
      {stepper(1, "right", text("next", "Next"))}
    </div>
  );
}

function TemplateSelect() {
  const { text, dispatch } = useApp();
  const list = useQuery(":schedule.call-sheet/script-templates", useQuery(":current-script-id") ?? "");
  const infos = useQuery(":schedule.call-sheet/infos");
  const defaultId = list?.["default-id"] ?? builtInTemplate.id;
  const templates = [
    builtInTemplate,
    ...(list?.["template-ids"] ?? []).map((id) => ({ ...lookup(infos, id), id })),
  ];
  const entries = templates.map(({ id, title = "…" }) => ({
    value: id,
    label: id === defaultId ? text("call-sheet/default-template", "%1 (default)", [title]) : title,
  }));
  return (
    <Select
      compact
      aria-label={text("call-sheet/template", "Template")}
      className="call-select"
      entries={entries}
      activeValue={useTemplateId()}
      disabled={useIsLoading()}
      onSelect={({ value }) =>
        dispatch(
          event(":schedule.call-sheet/switch-template", { tab: ":template", "template-id": String(value) }),
        )
      }
    />
  );
}

function TemplateActions() {
  const { text } = useApp();
  const id = useTemplateId() ?? builtInTemplate.id;
  const isOff = id === builtInTemplate.id;
  if (useQuery(":readonly?")) return null;
  return (
    <>
      <SecondaryButton
        disabled={isOff}
        onClick={event(":schedule.call-sheet/?rename-template", { "template-id": id })}
      >
        {text("rename", "Rename")}
      </SecondaryButton>
      <SecondaryButton
        disabled={isOff}
        onClick={event(":schedule.call-sheet/?delete-template", { "template-id": id })}
      >
        {text("delete", "Delete")}
      </SecondaryButton>
    </>
  );
}

function SheetActions({ isOneliner }: { readonly isOneliner: boolean }) {
  const { text } = useApp();
  const wanted = { "day-id": useEditor(shownDayId), "oneliner?": isOneliner };
  const isOff = useIsLoading() || (!isOneliner && !wanted["day-id"]);
  const isReadonly = useQuery(":readonly?");
  const mayDistribute = useIsDesktop() && !isReadonly;
  return (
    <>
      <PrimaryButton disabled={isOff} onClick={event(":schedule.call-sheet/print", wanted)}>
        {text("export", "Export")}
      </PrimaryButton>
      {mayDistribute && (
        <SecondaryButton
          disabled={isOff}
          onClick={event(":schedule.call-sheet/print", { ...wanted, "distro?": true })}
        >
          {text("distribute", "Distribute")}
        </SecondaryButton>
      )}
    </>
  );
}

export function Toolbar({ isOneliner }: { readonly isOneliner: boolean }) {
  const { text, dispatch } = useApp();
  const tab = useEditor((editor) => editor?.tab);
  const tabs: readonly { value: EditorTab; label: string }[] = [
    { value: ":days", label: text("call-sheet/days", "Days") },
    { value: ":template", label: text("call-sheet/templates", "Templates") },
  ];
  const pick = (picked: unknown) => {
    const other = tabs.find(({ value }) => value === picked && value !== tab);
    if (other) dispatch(event(":schedule.call-sheet/switch-template", { tab: other.value }));
  };
  return (
    <div className="call-tools">
      {!isOneliner && <SegmentedChoice shrink entries={tabs} active={tab} onClick={pick} />}
      {!isOneliner && (tab === ":days" ? <DaySelect /> : <TemplateSelect />)}
      <div className="flex-c gap2 ml-auto">
        {isOneliner || tab === ":days" ? <SheetActions isOneliner={isOneliner} /> : <TemplateActions />}
      </div>
    </div>
  );
}
