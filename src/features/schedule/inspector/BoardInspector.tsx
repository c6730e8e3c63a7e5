import { event } from "@client/core/loop/events";
import { dayText, momentText } from "@client/core/views/time-text";
import { useApp, useQuery } from "@client/core/views/view";
import { MenuButton } from "@client/ui/overlays/MenuButton";
import { useAnswers } from "@client/ui/use-answers";
import { lookup } from "@model/data";
import type { Board } from "@model/schedule/types";
import { entryChoices, entryLabel } from "../bars/parts";
import type { ScheduledScript } from "../queries";
import { ShootingSettings } from "../versions/ShootingSettings";
import { boardName } from "../versions/VersionMenu";
import { useItem, useMayWrite, useScheduledScripts } from "../views/use-item";
import { Fact, Section } from "./parts";

type OfBoard = { readonly board: Board };

function UpdateMenu({ board }: OfBoard) {
  const { text } = useApp();
  const scripts = useScheduledScripts();
  const versions = useAnswers(
    ":schedule/script-entries",
    scripts.map(({ id }) => id),
  );
  const items = scripts.flatMap(({ id, title }, k) => {
    const usedId = lookup(board["script-entries"], id);
    const entries = versions[k] ?? [];
    if (entries.at(-1)?.id === usedId) return [];
    const choices = entryChoices(
      entries.filter((entry) => entry.id !== usedId),
      (entry) =>
        event(":schedule/upgrade-board", { "board-id": board.id, "script-id": id, "entry-id": entry.id }),
    );
    return {
      key: id,
      label: title,
      popover: { items: [{ label: text("snapshots", "Snapshots"), "header?": true }, ...choices] },
    };
  });
  const isCurrent = items.length === 0;
  return (
    <MenuButton
      icon={isCurrent ? ":phosphor/check" : ":phosphor/arrows-clockwise"}
      size={14}
      caption={isCurrent ? text("schedule/updated", "Updated") : text("schedule/update-board", "Update")}
      disabled={isCurrent}
      items={items}
    />
  );
}

/** Publishing itself may still change the draft. */
const PUBLISHING_MS = 60_000;

function LinkedScript({ board, script }: OfBoard & { readonly script: ScheduledScript }) {
  const { text } = useApp();
  const entry = useItem(lookup(board["script-entries"], script.id), ":schedule/snapshot");
  // Only of drafts that are known here: a scheduler may not see every one.
  const draft = lookup(useQuery(":draft-infos/all"), entry?.["draft-id"] ?? "");
  if (!entry) return null;
  const [pushedAt, editedAt] = [entry["pushed-at"], draft?.["last-edited-at"]];
  const isEdited = pushedAt && editedAt && Number(editedAt) - Number(pushedAt) > PUBLISHING_MS;
  return (
    <div className="linked-script">
      <p className="muted truncate">{script.title}</p>
      <p className="semibold truncate">{entryLabel(entry)}</p>
      {pushedAt && <p className="muted truncate">{momentText(pushedAt)}</p>}
      {isEdited && (
        <p className="muted truncate">
          {text("schedule/edited-since", "Edited since: %1", [momentText(editedAt)])}
        </p>
      )}
    </div>
  );
}

export function BoardInspector({ board }: OfBoard) {
  const { dispatch, text } = useApp();
  const mayWrite = useMayWrite();
  const created = board["created-at"];
  return (
    <>
      <Section>
        <div className="flex justify-between gap3">
          <Fact label={text("schedule/version", "Schedule Version")}>{boardName(text, board)}</Fact>
          <Fact label={text("schedule/created", "Created")}>{created ? dayText(created) : "-"}</Fact>
        </div>
      </Section>
      <Section
        title={text("schedule/linked-scripts", "Linked Scripts")}
        tools={mayWrite && <UpdateMenu board={board} />}
      >
        {useScheduledScripts().map((script) => (
          <LinkedScript key={script.id} board={board} script={script} />
        ))}
      </Section>
      <Section title={text("schedule/board-settings", "Board Settings")}>
        <fieldset className="inspector-settings" disabled={!mayWrite}>
          <ShootingSettings
            settings={useQuery(":schedule/settings", board.id)}
            baseHoursLabel={text("schedule/hours-per-page", "Hours per Page")}
            onChange={(key, value) =>
              dispatch(event(":schedule/set-setting", { "board-id": board.id, key, value }))
            }
          />
        </fieldset>
      </Section>
    </>
  );
}
