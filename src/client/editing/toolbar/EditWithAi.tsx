import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { MenuButton } from "@client/ui/overlays/MenuButton";
import { altPresets } from "@model/alternates/alternates";
import { Tool } from "./Tool";

const flag = ":text-format/alts-menu?";

/** Offers rewrites of the paragraph that has the caret. */
export function EditWithAi() {
  const { text } = useApp();
  const id = useQuery(":tfm/paragraph-id");
  const isMany = useQuery(":tfm/macro?");
  const isOpen = Boolean(useQuery(":ui/toggled?", flag));
  const presets = altPresets.map((preset) => ({
    label: text(`ai-alts/${preset.id.slice(1)}`, preset.label),
    pattern: preset.id,
  }));
  const items = [...presets, { label: text("format/alts-custom", "Custom"), pattern: undefined }].map(
    ({ label, pattern }) => ({
      label,
      "on-click": event(":alts/add-ai-edit-session", { "paragraph-id": id ?? "", pattern }),
    }),
  );
  const button = (
    <Tool
      icon=":phosphor/sparkle"
      label={text("text-format/select-alt-prompt", "Edit with AI")}
      aria-haspopup="menu"
      aria-expanded={isOpen}
      disabled={!id || isMany}
      onClick={event(":ui/toggle-on", { flag })}
    />
  );
  return <MenuButton autoFlip popoverFlag={flag} button={button} items={items} />;
}
