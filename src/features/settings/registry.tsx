// How features bring their panels into the settings. This folder imports none of them.
import type { ComponentType } from "react";
import type { SettingsTab } from "./tabs";

const panels = new Map<SettingsTab, ComponentType>();

/** Registers the panel of a tab. Its entry shows from then on, wherever its condition in `tabs.ts` holds. */
export function placeSettingsTab(tab: SettingsTab, view: ComponentType): void {
  panels.set(tab, view);
}

const notificationSections: ComponentType[] = [];

/** Registers what "Notifications" shows below its own panel. */
export function placeNotificationSection(view: ComponentType): void {
  notificationSections.push(view);
}

function NotificationsPanel() {
  const views = [panels.get(":account/notifications"), ...notificationSections];
  // biome-ignore lint/suspicious/noArrayIndexKey: the list only grows
  return views.map((View, index) => View && <View key={index} />);
}

export function panelOf(tab: SettingsTab): ComponentType | undefined {
  const hasSections = tab === ":account/notifications" && notificationSections.length > 0;
  return hasSections ? NotificationsPanel : panels.get(tab);
}

let elementEntries: ComponentType | undefined;

/** Registers the list of the Elements group, made of `SettingsEntry`. Its panel is the tab `:kind-format`. */
export function placeElementEntries(view: ComponentType): void {
  elementEntries = view;
}

export const elementEntriesView = (): ComponentType | undefined => elementEntries;
