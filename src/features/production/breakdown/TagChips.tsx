import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { placeView } from "@client/shell/places";
import { IconButton } from "@client/ui/buttons/IconButton";
import { Icon } from "@client/ui/icons/Icon";
import type { ProductionTag } from "@model/production/types";
import { TagLabel, useVisibleTags } from "../tags/TagLabel";

function TagChip({ tag, isActive }: { readonly tag: ProductionTag; readonly isActive: boolean }) {
  const { dispatch } = useApp();
  const key = tag.shortcut?.key ?? undefined;
  return (
    <button
      type="button"
      className="tag-chip"
      aria-pressed={isActive}
      aria-keyshortcuts={key}
      // The words stay selected.
      onMouseDown={(press) => {
        press.preventDefault();
        press.stopPropagation();
      }}
      onClick={() =>
        dispatch(
          event(isActive ? ":breakdown-mode/open-settings" : ":breakdown-mode/set-active-tag", {
            "tag-id": tag.id,
          }),
        )
      }
    >
      <TagLabel tag={tag} />
      {isActive ? (
        <Icon icon=":ui/check" size={14} noColor />
      ) : (
        <kbd aria-hidden style={key ? undefined : { visibility: "hidden" }}>
          {key && key !== key.toLowerCase() && "⇧"}
          {key ?? "?"}
        </kbd>
      )}
    </button>
  );
}

function TagChips() {
  const { text } = useApp();
  const isOpen = useQuery(":breakdown-mode/open?");
  const activeId = useQuery(":breakdown-mode/active-tag-id");
  const tags = useVisibleTags();
  const mayWrite = useQuery(":write-access?");
  if (!isOpen || !mayWrite || tags.length === 0) return null;
  return (
    <div className="tag-chips" role="toolbar" aria-label={text("production/categories", "Categories")}>
      {tags.map((tag) => (
        <TagChip key={tag.id} tag={tag} isActive={tag.id === activeId} />
      ))}
      <IconButton
        icon=":phosphor/gear-six"
        size={16}
        small
        tooltip={{ label: text("settings", "Settings"), placement: ":top" }}
        onClick={event(":breakdown-mode/open-settings")}
      />
    </div>
  );
}

placeView("bottom-bar", TagChips);
