// How features bring their panels into the settings. This folder imports none of them.
import type { ComponentType } from "react";
import type { SettingsTab } from "./tabs";

const panels = new Map<SettingsTab, ComponentType>();

/** Registers the panel of a tab. Its entry shows from then on, wherever its condition in `tabs.ts` holds. */
export function placeSettingsTab(tab: SettingsTab, view: ComponentType): void {
  panels.set(tab, view);
}

/** The panels that have sections, with them. */
const whole = new Map<SettingsTab, ComponentType>();
const sections = new Map<SettingsTab, readonly ComponentType[]>();

/** Registers what a tab shows below its own panel. */
export function placeSettingsSection(tab: SettingsTab, view: ComponentType): void {
  const views = [...(sections.get(tab) ?? []), view];
  sections.set(tab, views);
  const withSections = () =>
    // biome-ignore lint/suspicious/noArrayIndexKey: the list only grows
    [panels.get(tab), ...views].map((View, index) => View && <View key={index} />);
  whole.set(tab, withSections);
}

export const panelOf = (tab: SettingsTab): ComponentType | undefined => whole.get(tab) ?? panels.get(tab);

let elementEntries: ComponentType | undefined;

/** Registers the list of the Elements group, made of `SettingsEntry`. Its panel is the tab `:kind-format`. */
export function placeElementEntries(view: ComponentType): void {
  elementEntries = view;
}

export const elementEntriesView = (): ComponentType | undefined => elementEntries;
