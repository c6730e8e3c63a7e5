import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { IconButton } from "@client/ui/buttons/IconButton";
import { Icon } from "@client/ui/icons/Icon";
import { classes } from "@client/ui/styles/colors";
import type { ScriptsViewKind } from "./filtered-scripts";

export function ScriptSearch({
  view,
  compact,
}: {
  readonly view: ScriptsViewKind;
  readonly compact?: boolean;
}) {
  const { dispatch, text } = useApp();
  const query = useQuery(":desk/scripts-view", view)?.query ?? "";
  const set = (value: string | null) => dispatch(event(":desk/set-query", { key: view, query: value }));
  const placeholder = compact ? text("search", "Search") : text("desk/search-scripts", "Search scripts...");
  return (
    <label className={classes("desk-search", compact && "is-compact", query !== "" && "is-on")}>
      <Icon icon=":phosphor/magnifying-glass" size={compact ? 14 : 20} noColor />
      <input
        className="bare-input"
        id={compact ? "desk-script-filter-input-small" : "desk-script-filter-input"}
        value={query}
        placeholder={placeholder}
        aria-label={placeholder}
        autoComplete="off"
        onChange={(change) => set(change.target.value)}
        onKeyDown={(key) => {
          if (query.trim() !== "" && key.key === "Enter")
            document.querySelector<HTMLElement>("#desk-scripts-list .desk-opener")?.click();
          if (key.key !== "Escape" || query === "") return;
          key.stopPropagation();
          set(null);
        }}
      />
      {query !== "" && (
        <IconButton
          icon=":ui/close"
          size={compact ? 14 : 16}
          small
          noFrame
          keepFocus
          aria-label={text("desk/clear-search", "Clear search")}
          onClick={() => set(null)}
        />
      )}
    </label>
  );
}
