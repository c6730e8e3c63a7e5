// What the tables and the inspectors both show of a resource.

import { event } from "@client/core/loop/events";
import type { Text } from "@client/core/views/translation";
import { useApp } from "@client/core/views/view";
import { MenuButton } from "@client/ui/overlays/MenuButton";
import { themeColor } from "@client/ui/styles/colors";
import { RecordField } from "@features/production/parts/RecordField";
import { tagName } from "@model/production/tags";
import type { ProductionTag } from "@model/production/types";
import { schedulePath } from "@model/schedule/document";
import { hasTitleCase } from "@model/schedule/row-values";
import type { Resource } from "@model/schedule/types";
import { leaveCell } from "../tables/leave-cell";
import { availabilityChoices } from "../views/table-texts";
import { useMayWrite } from "../views/use-item";

export type OfResource = { readonly resource: Resource };

export const CategoryDot = ({ tag }: { readonly tag: ProductionTag | undefined }) => (
  <span className={`schedule-dot bg-${themeColor(tag?.color ?? "gray")}-50`} />
);

export const CategoryLabel = ({ tag }: { readonly tag: ProductionTag }) => (
  <span className="flex-c gap2 minw-0">
    <CategoryDot tag={tag} />
    <span className="truncate">{tagName(useApp().text, tag)}</span>
  </span>
);

export const NameField = ({ resource, label }: OfResource & { readonly label: string }) => (
  <RecordField
    id={resource.id}
    field=":content"
    orderPath={schedulePath(":resources")}
    placeholder={label}
    onEnter={leaveCell}
    onEscape={leaveCell}
    className={hasTitleCase(resource) ? "is-name-in-title-case" : undefined}
  />
);

export function statusOf(text: Text, resource: Resource) {
  const choices = availabilityChoices(text);
  return choices.find(({ status }) => status === resource["availability-status"]) ?? choices[0]!;
}

export function StatusMenu({ resource }: OfResource) {
  const { text } = useApp();
  const of = { "resource-id": resource.id };
  const current = statusOf(text, resource);
  const choices = availabilityChoices(text).map(({ status, label, icon, color }) => ({
    label,
    icon,
    "icon-color": `${color}-60`,
    "on-click": event(":schedule/set-availability", { ...of, status }),
  }));
  return (
    <MenuButton
      icon={current.icon}
      size={14}
      color={`${current.color}-70`}
      caption={current.label}
      fontSize="f8"
      className="availability-menu"
      disabled={!useMayWrite()}
      anchorCorner="bottom left"
      menuCorner="top left"
      autoFlip
      items={[
        ...choices,
        { label: ":separator" },
        {
          label: text("schedule/clear-availability", "Clear status and dates"),
          "on-click": event(":schedule.resource/clear-availability", of),
        },
      ]}
    />
  );
}
