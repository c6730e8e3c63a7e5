import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { IconButton } from "@client/ui/buttons/IconButton";
import { SettingsHeading } from "@client/ui/displays/SettingRow";
import { Icon } from "@client/ui/icons/Icon";
import { useShownText } from "@client/ui/inputs/use-shown-text";
import { useTyped } from "@client/ui/inputs/use-typed";
import { OrderableList } from "@client/ui/lists/OrderableList";
import { useOpen } from "@client/ui/overlays/open-flag";
import { ColorPicker } from "@client/ui/pickers/ColorPicker";
import { themeColor } from "@client/ui/styles/colors";
import { type Keyword, keywordOf, lookup } from "@model/data";
import { roleAllows } from "@model/sharing/rights";
import { type Status, type StatusKind, statusName, statusOrder } from "@model/statuses/statuses";
import { type KeyboardEvent, useLayoutEffect, useRef } from "react";
import { StatusLabel, StatusView } from "./StatusLabel";
import { editingFlag, statusInputId } from "./table-events";

type RowProps = { readonly kind: StatusKind; readonly status: Status };

function Uses({ kind, id }: { readonly kind: StatusKind; readonly id: Keyword }) {
  const { text } = useApp();
  const { "project-id": projectId, "script-id": scriptId } = useQuery(":statuses/owner");
  const { count = "…" } = useQuery(":statuses/uses", kind, id, projectId ?? scriptId ?? "") ?? {};
  return (
    <p role="status" className="message-box f7 bg-orange-10 orange-90">
      {kind === ":beat"
        ? text("status/cards-lose-it", "Cards that lose this status: %1", [count])
        : text("status/scripts-lose-it", "Scripts that lose this status: %1", [count])}
    </p>
  );
}

function EditedRow({ kind, status }: RowProps) {
  const { dispatch, text } = useApp();
  const of = { kind, "status-id": status.status };
  const done = event(":ui/toggle-off", { flag: editingFlag(of) });
  const name = statusName(status, text);
  const { typed, setTyped, handOver } = useTyped(name);
  const input = useRef<HTMLInputElement>(null);
  const shown = typed ?? name;
  useShownText(input, shown);
  useLayoutEffect(() => {
    input.current?.focus();
    input.current?.select();
  }, []);
  const leave = (key: KeyboardEvent<HTMLInputElement>) => {
    if (key.key !== "Enter" && key.key !== "Escape") return;
    key.preventDefault();
    key.stopPropagation();
    key.currentTarget.blur();
    dispatch(done);
  };
  return (
    <div className="status-row is-edited">
      <ColorPicker
        color={status.color}
        horizontal
        onChange={(color) =>
          dispatch(
            event(":status/change-color", { ...of, color: color ? keywordOf(themeColor(color)) : null }),
          )
        }
      />
      <input
        ref={input}
        id={statusInputId(of)}
        className="field"
        aria-label={text("status/name", "Status name")}
        autoComplete="off"
        defaultValue={shown}
        onChange={({ target }) => setTyped(target.value)}
        onBlur={(left) => {
          const label = handOver(left);
          if (label !== undefined) dispatch(event(":status/change-label", { ...of, label }));
        }}
        onKeyDown={leave}
      />
      <IconButton icon=":ui/check" size={14} small tooltip={text("done", "Done")} onClick={done} />
      <IconButton
        icon=":phosphor/trash"
        size={14}
        small
        keepFocus
        tooltip={text("status/remove", "Remove status")}
        onClick={event(":ui.prompt/open", {
          message: `${text("status/remove", "Remove status")} "${statusName(status, text)}"`,
          // Nothing shows that of a branch.
          body: kind !== ":draft" && <Uses kind={kind} id={status.status} />,
          then: event(":status/remove", of),
        })}
      />
    </div>
  );
}

function StatusRow({ kind, id }: { readonly kind: StatusKind; readonly id: Keyword }) {
  const { dispatch } = useApp();
  const status = useQuery(":statuses/by-id", kind, id);
  const of = { kind, "status-id": id };
  const isEdited = useOpen(editingFlag(of));
  if (!status) return null;
  if (isEdited) return <EditedRow kind={kind} status={status} />;
  return (
    <button
      type="button"
      className="status-row"
      data-ref="status-item"
      onClick={() => dispatch(event(":status/edit", of))}
    >
      <StatusView status={status} />
      <span className="status-row-edit" data-ref="status-item-edit">
        <Icon icon=":ui/edit" size={14} color=":muted" />
      </span>
    </button>
  );
}

type SectionProps = { readonly kind: StatusKind; readonly title: string; readonly mayEdit: boolean };

function Section({ kind, title, mayEdit }: SectionProps) {
  const { text } = useApp();
  const order = statusOrder(useQuery(":statuses/current"), kind);
  return (
    <section className="status-section" aria-label={title}>
      <header>
        <h4>{title}</h4>
        {mayEdit && (
          <IconButton
            icon=":ui/plus"
            size={16}
            small
            tooltip={text("status/add", "Add status")}
            onClick={event(":status/add", { kind })}
          />
        )}
      </header>
      {mayEdit ? (
        <OrderableList
          listId={kind}
          items={order}
          listItem={({ "item-id": id }) => id && <StatusRow kind={kind} id={id} />}
          onDrop={(target, dragged) =>
            event(":statuses/reorder", { kind, "status-id": dragged, "target-id": target })
          }
        />
      ) : (
        order.map((id) => (
          <div key={id} className="status-row">
            <StatusLabel kind={kind} id={id} />
          </div>
        ))
      )}
    </section>
  );
}

export function StatusSettings() {
  const { text } = useApp();
  const { "project-id": projectId, "script-id": scriptId } = useQuery(":statuses/owner");
  const project = lookup(useQuery(":projects/all"), projectId ?? "");
  const script = useQuery(":scripts/known", scriptId ?? undefined);
  const mayEdit = projectId
    ? roleAllows(project?.role, ":status/add")
    : roleAllows(script?.role, ":scripts/update");
  const onlyAdmins = text("status/only-admins", "Only an admin of the project can change its statuses.");
  return (
    <>
      {projectId && (
        <>
          <SettingsHeading
            label={
              project?.name
                ? text("status/settings-for", "Settings for %1", [project.name])
                : text("statuses", "Statuses")
            }
            description={!mayEdit && onlyAdmins}
          />
          <Section kind=":script" title={text("status/of-scripts", "Script Statuses")} mayEdit={mayEdit} />
        </>
      )}
      <Section kind=":draft" title={text("status/of-branches", "Branch Statuses")} mayEdit={mayEdit} />
      <Section kind=":beat" title={text("status/of-beats", "Beat Statuses")} mayEdit={mayEdit} />
    </>
  );
}
