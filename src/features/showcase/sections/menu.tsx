/*
 * Builds one sample menu with the kinds of entry a menu can have, and draws it open on the page.
 * The items come from a hook, because one of them toggles local state; the others report to the
 * page head or open a further list.
 */
import { Menu } from "@client/ui/overlays/Menu";
import type { MenuItems } from "@client/ui/overlays/menu-item";
import { useState } from "react";
import { did } from "../samples/Sample";

export const title = "Menu";
export const place = 30;
export const columns = 3;
export const isBare = true;

/**
 * Also used by the section on what opens. Each component that calls it has its own showsComments,
 * so toggling in one section leaves the other as it was.
 */
export function useSampleMenu(): MenuItems {
  const [showsComments, setShowsComments] = useState(true);
  // Blue stays the active colour whatever is chosen, because a choice only sends an event and
  // changes no state.
  const colours = ["White", "Blue", "Pink"].map((label) => ({
    label,
    "select?": true,
    "active?": label === "Blue",
    "on-click": did(label),
  }));
  const sets = ["Hall", "Pier"].map((label) => ({ label, "on-click": did(label) }));
  return [
    { label: "Rename", icon: ":phosphor/note-pencil", "on-click": did("Rename") },
    {
      label: "Merge Branch Copy",
      icon: ":snapshots/merge",
      "shortcut-id": ":merge",
      "on-click": did("Merge"),
    },
    {
      label: "Show to collaborators",
      description: "Only you can see this copy",
      icon: ":phosphor/eye",
      "on-click": did("Unhide"),
    },
    { label: "Revision colour", icon: ":ui/palette", popover: { items: colours } },
    {
      label: "Show comments",
      icon: ":sidebar/comments",
      "active?": showsComments,
      // This entry has a function where the others have an event, since it changes React state.
      // The next render rebuilds the items with the new "active?" value.
      toggle: () => setShowsComments(!showsComments),
    },
    {
      label: "Duplicate",
      description: "Admin only",
      icon: ":phosphor/copy",
      "disabled?": true,
      "on-click": did("Duplicate"),
    },
    { label: "Set", popover: { items: sets, "menu-opts": { fuzzySearch: true } } },
    { label: ":separator" },
    { label: "Delete", icon: ":ui/trash", "label-color": ":error-ink", "on-click": did("Delete") },
  ];
}

export default function MenuSample() {
  return <Menu items={useSampleMenu()} aria-label="Sample" />;
}
