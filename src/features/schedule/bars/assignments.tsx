import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { IconButton } from "@client/ui/buttons/IconButton";
import { Select } from "@client/ui/pickers/Select";
import { lookup } from "@model/data";
import { dayLabelText } from "@model/schedule/lookups";
import { sheetSelectOption } from "@model/schedule/strip-lists";
import { CategoryLabel } from "../resources/parts";
import { ChoiceMenu } from "./parts";

function useTargetOptions() {
  const { text } = useApp();
  const hasEpisodes = useQuery(":schedule/multiple-scripts?");
  return useQuery(":schedule.resources/targets").map((target) => {
    const { "day-label": label, "day-position": index, "strip-number": strip } = target;
    const day =
      label === dayLabelText(undefined, index) ? text("schedule/day-number", "Day %1", [index + 1]) : label;
    const place = target["inbox?"] ? text("schedule/inbox", "Inbox") : day;
    return {
      ...sheetSelectOption(target, hasEpisodes),
      label: `${place} · ${text("schedule/strip-n", "Strip %1", [strip])}`,
    };
  });
}

const ALL = "all";

/** Limits the resources to those of one strip, and steps from strip to strip. */
export function TargetNavigator() {
  const { dispatch, text } = useApp();
  const options = [{ label: text("schedule/all-strips", "All strips"), value: ALL }, ...useTargetOptions()];
  const chosen = useQuery(":schedule/active-view")["limit-item-id"];
  const at = Math.max(
    0,
    options.findIndex(({ value }) => value === chosen),
  );
  const choosing = (value: unknown) =>
    event(":schedule.resources/set-assignment-filter", {
      "entity-id": typeof value === "string" && value !== ALL ? value : null,
    });
  const step = (by: number, icon: "left" | "right", tooltip: string) => (
    <IconButton
      icon={`:phosphor/caret-${icon}`}
      size={16}
      small
      tooltip={tooltip}
      disabled={!options[at + by]}
      onClick={choosing(options[at + by]?.value)}
    />
  );
  return (
    <>
      <Select
        entries={options}
        activeValue={options[at]?.value}
        compact
        fuzzySearch
        searchPlaceholder={text("schedule/search-strips", "Search strips...")}
        aria-label={text("schedule/strip", "Strip")}
        onSelect={({ value }) => dispatch(choosing(value))}
      />
      {step(-1, "left", text("schedule/previous-strip", "Previous strip"))}
      {step(1, "right", text("schedule/next-strip", "Next strip"))}
    </>
  );
}

const upwards = { anchorCorner: "top left", menuCorner: "bottom left" } as const;

/** Acts on the shown resources that are selected or inspected. */
export function AssignmentBar() {
  const { text } = useApp();
  const marked = new Set([
    useQuery(":schedule/inspected")?.id,
    ...(useQuery(":schedule/selected-ids") ?? []),
  ]);
  const groups = useQuery(":schedule/resource-rows", ":resource").filter((group) =>
    group.ids.some((id) => marked.has(id)),
  );
  const categories = useQuery(":schedule/categories");
  const others = categories.filter(({ id }) => !groups.some(({ tag }) => tag.id === id));
  const usage = useQuery(":schedule/resource-usage");
  const targets = useTargetOptions();
  const ids = groups.flatMap((group) => group.ids).filter((id) => marked.has(id));
  const resources = categories.flatMap((each) => each.resources).filter(({ id }) => ids.includes(id));
  if (ids.length === 0) return null;
  return (
    <div className="schedule-subbar is-below">
      {ids.length > 1 && (
        <span className="f7 muted mr1">{text("schedule/selected-count", "%1 selected", [ids.length])}</span>
      )}
      <ChoiceMenu
        {...upwards}
        label={text("schedule/change-category", "Change category")}
        disabled={others.length === 0}
        items={others.map((tag) => ({
          key: tag.id,
          label: <CategoryLabel tag={tag} />,
          "on-click": event(":schedule.resources/change-category", {
            "resource-ids": ids,
            "category-id": tag.id,
          }),
        }))}
      />
      {ids.length > 1 && groups.length === 1 && (
        <ChoiceMenu
          {...upwards}
          label={text("schedule/merge-into", "Merge into")}
          items={resources.map(({ id, name }) => ({
            key: id,
            label: name,
            "on-click": event(":schedule.resources/merge", { "resource-ids": ids, "kept-id": id }),
          }))}
        />
      )}
      <ChoiceMenu
        {...upwards}
        label={text("schedule/assign", "Assign")}
        disabled={targets.length === 0}
        reverse
        menuClass="schedule-targets"
        fuzzySearch
        keepOpenOnClick
        searchPlaceholder={text("schedule/search-strips", "Search strips...")}
        items={targets.map(({ label, description, value }) => ({
          key: value,
          label,
          description,
          ...(ids.every((id) => lookup(usage, id)?.ids.includes(value)) && {
            icon: ":ui/check",
            "active?": true,
          }),
          "on-click": event(":schedule/toggle-resources", { "resource-ids": ids, "entity-id": value }),
        }))}
      />
    </div>
  );
}
