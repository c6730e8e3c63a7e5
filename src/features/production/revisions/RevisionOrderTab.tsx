import { event } from "@client/core/loop/events";
import { useMayChangeScript } from "@client/core/views/use-may";
import { useApp } from "@client/core/views/view";
import { useOpenScript } from "@client/shell/use-open-script";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { IconButton } from "@client/ui/buttons/IconButton";
import { ScriptSettings } from "@client/ui/displays/ScriptSettings";
import { SettingsHeading } from "@client/ui/displays/SettingRow";
import { OrderableList } from "@client/ui/lists/OrderableList";
import { ColorPicker } from "@client/ui/pickers/ColorPicker";
import { placeSettingsTab } from "@features/settings/registry";
import { lookup } from "@model/data";
import { revisionColors } from "@model/document/colors";
import type { Revision } from "@model/production/revisions";
import { type PointerEvent, useEffect, useState } from "react";
import { MoveHandle } from "../parts/MoveHandle";
import { SavedInput } from "../parts/SavedInput";

/** The first click asks, the second removes. */
function RemoveButton({ id }: { readonly id: string }) {
  const { text } = useApp();
  const [isAsking, setIsAsking] = useState(false);
  // A finger is lifted before its click comes.
  const leave = ({ pointerType }: PointerEvent) => pointerType !== "touch" && setIsAsking(false);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only notices that its button is left
    <span onBlur={() => setIsAsking(false)} onPointerLeave={leave}>
      <IconButton
        icon=":phosphor/trash"
        size={16}
        small
        {...(isAsking
          ? {
              label: text("revisions/confirm-removal", "Confirm removal?"),
              color: ":red-70",
              labelColor: ":red-70",
              onClick: event(":production/remove-revision", { "revision-id": id }),
            }
          : {
              "aria-label": text("production/remove-revision", "Remove revision"),
              onClick: () => setIsAsking(true),
            })}
      />
    </span>
  );
}

function RevisionRow({
  revision,
  order,
}: {
  readonly revision: Revision;
  readonly order: readonly string[];
}) {
  const { dispatch, text } = useApp();
  const { id, color, label = "", "base?": isBase } = revision;
  const update = (changes: Pick<Revision, "label" | "color">) =>
    dispatch(event(":production/update-revision", { "revision-id": id, "info-changes": changes }));
  return (
    <div className="production-setting">
      {isBase ? (
        <span className="move-space" />
      ) : (
        <MoveHandle
          id={id}
          order={order}
          move={(after) => event(":production/move-revision", { "revision-id": id, "after-id": after })}
        />
      )}
      <ColorPicker
        horizontal
        color={color ?? "gray"}
        palette={revisionColors}
        noneButton={false}
        colorClassFn={(each) => `revision-swatch is-${each}`}
        disabled={isBase}
        onChange={(picked) => picked && update({ color: picked })}
      />
      <SavedInput
        label={text("production/revision-label", "Revision label")}
        value={label}
        onSave={(typed) => update({ label: typed })}
      />
      {!isBase && <RemoveButton id={id} />}
    </div>
  );
}

function RevisionOrderTab() {
  const { dispatch, text } = useApp();
  const {
    revisions,
    "revision-order": order = [],
    "base-revision-id": baseId,
  } = useOpenScript()?.info?.production ?? {};
  const mayChange = useMayChangeScript();
  useEffect(() => dispatch(event(":production/init-revision-order")), [dispatch]);
  const row = (id: string | undefined) => {
    const revision = lookup(revisions, id ?? "");
    return revision?.id && <RevisionRow revision={revision} order={order} />;
  };
  return (
    <ScriptSettings>
      <SettingsHeading
        label={text("production/revision-order", "Revision Order")}
        description={text("production/revision-order-info", "Revisions follow each other in this order.")}
      />
      <OrderableList
        className="production-settings"
        listId=":production/revisions"
        isFixed={!mayChange}
        items={order}
        listItem={({ "item-id": id }) => row(id ?? baseId)}
        onDrop={(after, id) => event(":production/move-revision", { "revision-id": id, "after-id": after })}
      />
      <SecondaryButton small icon=":ui/plus" disabled={!baseId} onClick={event(":production/add-revision")}>
        {text("production/add-revision", "Add revision")}
      </SecondaryButton>
    </ScriptSettings>
  );
}

placeSettingsTab(":production/revisions", RevisionOrderTab);
