/*
 * Lists the drafts that have backups on this computer, with buttons to recover the latest copy or
 * all of them. The rows come from `:desk/backups`, which maps draft ids to lists of file names and
 * also holds the folder. Recovery itself is left to the handler of `:backup/recover`.
 */
import { event } from "@client/core/loop/events";
import { displayTitle } from "@client/core/records/script-records";
import { useApp, useQuery } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { Pill } from "@client/ui/displays/Pill";
import { SettingRow, SettingsHeading } from "@client/ui/displays/SettingRow";
import { InfoBubble } from "@client/ui/overlays/InfoBubble";
import { entries } from "@model/data";
import type { DraftId } from "@model/document/paragraph";
import { serviceFacts } from "@model/product/service-facts";

function DraftRow({ id, count }: { readonly id: DraftId; readonly count: number }) {
  const { text } = useApp();
  const script = useQuery(":backups/script", id);
  // Without a script the title stays undefined and the id becomes the label. With one, the id
  // moves to the description, so it can be read either way.
  const title = script && displayTitle(script, text);
  // The number is how many copies are asked for: 1 for the latest, `:all` for the rest as well.
  const recover = (num: 1 | ":all") =>
    event(":backup/recover", { "draft-id": id, num, "user-recovery?": true });
  return (
    <SettingRow label={title ?? id} description={title && id}>
      <Pill color="muted">{count}</Pill>
      <SecondaryButton small onClick={recover(1)}>
        {text("backup/latest", "Latest")}
      </SecondaryButton>
      <SecondaryButton small onClick={recover(":all")}>
        {text("all", "All")}
      </SecondaryButton>
    </SettingRow>
  );
}

export function LocalBackupsPanel() {
  const { text } = useApp();
  const isDesktop = useQuery(":system/desktop?");
  const backups = useQuery(":desk/backups");
  // Without an address in the service facts the whole help bubble is left out.
  const address = serviceFacts(useQuery(":extra-data"))["support-email"];
  // Stands after the queries, because hooks have to run in the same order on each render.
  if (!isDesktop) return null;
  // `:path` is the folder and not a draft. Skipping it also means that a chosen folder without
  // copies leaves no rows, so the sentence about missing backups appears. A draft with three file
  // names gets the count 3.
  const rows = [...entries(backups)].flatMap(([id, names]) =>
    id === ":path" ? [] : [<DraftRow key={id} id={id} count={names.length} />],
  );
  return (
    <>
      <SettingsHeading label={text("backup/local", "Local Backups Recovery")} />
      {address && (
        <InfoBubble title={text("backup/how-to", "How to Recover")}>
          {text("backup/reach-out", "Please reach out to ")}
          <a href={`mailto:${address}`}>{address}</a>
          {text("backup/before-upload", " before uploading your backups")}
        </InfoBubble>
      )}
      {rows}
      {rows.length === 0 && (
        <span className="f7 muted">{text("backup/none-yet", "No backups on this computer yet")}</span>
      )}
    </>
  );
}
