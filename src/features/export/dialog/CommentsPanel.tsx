import { useApp, useQuery } from "@client/core/views/view";
import { IconButton } from "@client/ui/buttons/IconButton";
import { ColorPill } from "@client/ui/displays/Pill";
import { Select } from "@client/ui/pickers/Select";
import { setOf } from "@model/data";
import { Option, useExportForm } from "./options";

const UNTAGGED = ":untagged";

export function CommentsPanel() {
  const { text } = useApp();
  const [form, set] = useExportForm();
  const all = useQuery(":scripts/custom-tags", useQuery(":edited-script-id") ?? "");
  const { tags = setOf<string>(), "untagged?": hasUntagged = false } = form["tag-filter"] ?? {};
  const untagged = text("comments/untagged", "Untagged");
  const pick = (id: string) =>
    set({
      "tag-filter":
        id === UNTAGGED ? { tags, "untagged?": true } : { tags: tags.add(id), "untagged?": hasUntagged },
    });
  const label = text("export/tags", "Tags...");
  return (
    <>
      <Option label={<b>{text("export/filter-by-tag", "Filter by tag")}</b>}>
        <Select
          aria-label={label}
          align=":right"
          className="export-control"
          activeLabel={label}
          entries={[
            { value: UNTAGGED, label: untagged },
            ...all.map(({ id, label }) => ({ value: id, label })),
          ]}
          onSelect={({ value }) => pick(String(value))}
        />
      </Option>
      {(hasUntagged || tags.size > 0) && (
        <div className="flex-c flex-wrap gap1 pv1">
          <IconButton
            small
            icon=":ui/close"
            size={14}
            aria-label={text("clear", "Clear")}
            onClick={() => set({ "tag-filter": null })}
          />
          {hasUntagged && <ColorPill>{untagged}</ColorPill>}
          {all
            .filter(({ id }) => tags.has(id))
            .map(({ id, label, color }) => (
              <ColorPill key={id} color={color}>
                {label}
              </ColorPill>
            ))}
        </div>
      )}
    </>
  );
}
