import { event } from "@client/core/loop/events";
import type { Text } from "@client/core/views/translation";
import { useApp } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import type { Distribution } from "@model/production/distribution";

export type OfDistribution = { readonly distribution: Distribution };

export function kindText(text: Text, { kind }: Distribution["info"]): string {
  switch (kind) {
    case undefined:
      return text("script", "Script");
    case ":oneliner":
      return text("schedule/one-line-schedule", "One Line Schedule");
    case ":shot-list":
      return text("schedule/shot-list", "Shot List");
    case ":storyboard":
      return text("schedule/storyboard", "Storyboard");
    case ":sides":
      return text("schedule/scene-sides", "Scene Sides");
    case ":dood":
      return "DOOD";
    default:
      return text("schedule/call-sheet", "Call Sheet");
  }
}

export function Attachments({ distribution: { info, "reader-key": key = "" } }: OfDistribution) {
  const { text } = useApp();
  const label = kindText(text, info);
  const link = (id: string, name: string) => (
    <SecondaryButton
      small
      icon=":phosphor/paperclip"
      onClick={event(":open-link", { "backend-path": `/distro/${id}?reader=${key}`, target: "_blank" })}
    >
      {name}
    </SecondaryButton>
  );
  return (
    <div className="distribution-bar">
      {link(info.preview["export-id"], label)}
      {info.preview.diffed &&
        link(info.preview.diffed, text("production/schedule-kind-with-changes", "%1 with Changes", [label]))}
    </div>
  );
}
