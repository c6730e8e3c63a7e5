import type { Question } from "@client/core/views/queries";
import { RedrawContext } from "@client/core/views/view";
import type { ModalProps } from "@client/ui/overlays/Modal";
import type { Flag } from "@client/ui/overlays/open-flag";
import type { Keyword } from "@model/data";
import { type ComponentType, type ReactNode, useContext } from "react";
import type { AuxMode } from "./layout/layout-state";

/** Where the features put their views into the window. */
export type Place =
  | "developer-tools"
  | "cursor-guide"
  | "help-video"
  | "narrow-layout"
  | "navigation-bar"
  | "editor"
  | "desk"
  | "revisions-hub"
  | "compare"
  | "app-sign-in"
  // In the navigation bar.
  | "menu-bar"
  | "notifications-button"
  | "writing-challenge"
  | "schedule-crumb"
  // In the toolbar; the two menus hang on the open draft and on the viewed snapshot.
  | "new-branch-menu"
  | "snapshot-menu"
  | "ai-edits"
  | "page-mask"
  | "production-modes"
  | "active-chat"
  | "table-read"
  | "editor-bar-end"
  | "translation-bar"
  // In place of the page.
  | "schedule"
  | "research"
  | "board"
  | "review-page"
  // Beside and below the page. The pin of a floating right sidebar lies over the top right corner of these.
  | `aux${AuxMode}`
  | "research-note"
  | "bottom-bar"
  | "bottom-buttons"
  // The tabs of a narrow window, and the bars that three of them have in place of the draft's.
  | `narrow:${"contents" | "notes" | "comments" | "stash"}`
  | `narrow-bar:${"notes" | "comments" | "stash"}`
  // A feature's own, named after its folder: see `lateView`.
  | `${string}/${string}`;

const views = new Map<string, ComponentType>();

/** Registers the view for a place of the window. */
export function placeView(place: Place, view: ComponentType): void {
  views.set(place, view);
}

export const isPlaced = (place: Place): boolean => views.has(place);

const overEditor: ComponentType[] = [];

/** Registers a modal, dialog or panel that lives as long as the editor; it knows by itself when it is open. */
export function placeOverEditor(view: ComponentType): void {
  overEditor.push(view);
}

export function OverEditor() {
  useContext(RedrawContext);
  // biome-ignore lint/suspicious/noArrayIndexKey: the list only grows
  return overEditor.map((View, index) => <View key={index} />);
}

/** Registers the screen of an account topic, which fills the window by itself. */
export function accountScreen(kind: Keyword, view: ComponentType): void {
  views.set(kind, view);
}

type PlacedProps = {
  readonly at: Place | Keyword;
  /** Stands there until a feature brings its view. */
  readonly otherwise?: ReactNode;
};

export function Placed({ at, otherwise = null }: PlacedProps) {
  useContext(RedrawContext);
  const View = views.get(at);
  return View ? <View /> : otherwise;
}

/**
 * A view that is empty until the feature's `late.ts` puts the real one at this place. For what must take its
 * room from the start, such as a sidebar tab, so that the text doesn't jump.
 */
export function lateView(place: `${string}/${string}`): ComponentType {
  return () => <Placed at={place} />;
}

/** The modals of the window in their order: a later one lies above. */
const modalPlaces = [
  "support",
  "command-palette",
  "share",
  "notification-settings",
  "toggle-1",
  "toggle-2",
  "template-data",
  "other",
] as const;

type ModalPlace = (typeof modalPlaces)[number];

export type WindowModal = Omit<ModalProps, "children" | "open"> & {
  readonly view: ComponentType;
  /** A flag, or a question whose answer tells. */
  readonly open: Flag | { readonly when: Question };
};

const modals = new Map<ModalPlace, WindowModal>();

/** Registers what a modal of the window shows, when it is open and what a click beside it asks for. */
export function placeModal(place: ModalPlace, modal: WindowModal): void {
  modals.set(place, modal);
}

export const placedModals = (): readonly (readonly [ModalPlace, WindowModal])[] =>
  modalPlaces.flatMap((place) => {
    const modal = modals.get(place);
    return modal ? [[place, modal] as const] : [];
  });
