/*
 * Shared pieces for showing and choosing production tags: a coloured dot with a name, menu
 * entries, a select and a colour picker. The tags come from the ordered-tags query or as props,
 * and a choice goes out through a callback or an event instead of being kept here. The colour
 * picker changes a tag itself, with an update event that carries just the colour.
 */
import { type AppEvent, event } from "@client/core/loop/events";
import { useMayChangeScript } from "@client/core/views/use-may";
import { useApp, useQuery } from "@client/core/views/view";
import type { MenuItem } from "@client/ui/overlays/menu-item";
import { ColorPicker } from "@client/ui/pickers/ColorPicker";
import { Select, type SelectProps } from "@client/ui/pickers/Select";
import { themeColor } from "@client/ui/styles/colors";
import { keywordOf } from "@model/data";
import { isTagColor } from "@model/document/colors";
import { isVisibleTag, tagName } from "@model/production/tags";
import type { ProductionTag, TagId } from "@model/production/types";

/**
 * A colour that isTagColor rejects falls back to gray, so shade 50 then gives var(--gray-50).
 */
export const shadeOf = (color: string | undefined, shade: number): string =>
  `var(--${isTagColor(color) ? themeColor(color) : "gray"}-${shade})`;

export const Dot = ({ color }: { readonly color?: string | undefined }) => (
  <span className="production-dot" style={{ background: shadeOf(color, 50) }} />
);

/** A category is always a dot and a name. */
export const TagLabel = ({ tag }: { readonly tag: ProductionTag }) => (
  <span className="tag-label">
    <Dot color={tag.color} />
    <span className="truncate">{tagName(useApp().text, tag)}</span>
  </span>
);

/**
 * Gives undefined when the id is no longer among the tags, so callers have to allow for that.
 */
export const useTag = (id: TagId | undefined) =>
  useQuery(":production/ordered-tags").find((tag) => tag.id === id);

/** Who shares only a draft uses the categories as they are. */
export const useMayEditTags = useMayChangeScript;

export const useVisibleTags = () => useQuery(":production/ordered-tags").filter(isVisibleTag);

/** An entry for each category but the present one. */
export const tagMenuItems = (
  tags: readonly ProductionTag[],
  present: TagId | undefined,
  choose: (id: TagId) => AppEvent,
): readonly MenuItem[] =>
  tags
    .filter(({ id }) => id !== present)
    .map((tag) => ({ key: tag.id, label: <TagLabel tag={tag} />, "on-click": choose(tag.id) }));

type TagSelectProps = Pick<SelectProps, "disabled" | "aria-label" | "className"> & {
  readonly tags: readonly ProductionTag[];
  readonly value: TagId | undefined;
  readonly placeholder: string;
  readonly onChoose: (id: TagId) => void;
};

/**
 * Each entry carries the tag's id as its value, and onChoose gets it back as a string. The
 * caller's own props are spread first, so the ones set here win over them.
 */
export const TagSelect = ({ tags, value, placeholder, onChoose, ...select }: TagSelectProps) => (
  <Select
    {...select}
    triggerClass="production-select"
    matchWidth
    entries={tags.map((tag) => ({ key: tag.id, value: tag.id, label: <TagLabel tag={tag} /> }))}
    activeValue={value}
    activeLabel={placeholder}
    onSelect={(entry) => onChoose(String(entry.value))}
  />
);

export function TagColorPicker({ tag }: { readonly tag: ProductionTag }) {
  const { dispatch } = useApp();
  const mayEdit = useMayEditTags();
  // The colour is stored as a keyword, while the picker below is given the plain theme colour.
  const change = (color: string) =>
    event(":production/update-tag", {
      "tag-id": tag.id,
      "info-changes": { color: keywordOf(themeColor(color)) },
    });
  // A change without a colour is dropped, so the picker can't clear a tag's colour.
  return (
    <ColorPicker
      horizontal
      noneButton={false}
      color={tag.color && themeColor(tag.color)}
      disabled={!mayEdit}
      onChange={(color) => color && dispatch(change(color))}
    />
  );
}
