import { event } from "@client/core/loop/events";
import { useApp } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import type { Distribution } from "@model/production/distribution";
import { kindText } from "@model/schedule/reports";

export type OfDistribution = { readonly distribution: Distribution };

export function Attachments({ distribution: { info, "reader-token": token = "" } }: OfDistribution) {
  const { text } = useApp();
  const label = kindText(text, info.kind);
  const link = (id: string, name: string) => (
    <SecondaryButton
      small
      icon=":phosphor/paperclip"
      onClick={event(":open-link", { "backend-path": `/distro/${id}?reader=${token}`, target: "_blank" })}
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
