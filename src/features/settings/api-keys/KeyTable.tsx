import { event } from "@client/core/loop/events";
import { dateText } from "@client/core/views/time-text";
import { useApp, useQuery } from "@client/core/views/view";
import { isOnlyAway } from "@client/core/window/leaving";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { useFocusOnce } from "@client/ui/instance";
import { usePending } from "@client/ui/use-pending";
import { type ApiKey, editingSetting, revokingKey } from "./key-events";

type Props = { readonly apiKey: ApiKey };

function LabelField({ apiKey }: Props) {
  const { dispatch, text } = useApp();
  return (
    <input
      ref={useFocusOnce<HTMLInputElement>({ select: true })}
      id={`api-key-label-${apiKey.id}`}
      className="bare-input semibold w-100"
      aria-label={text("api-keys/label", "Key name")}
      placeholder={text("api-keys/untitled", "Untitled key")}
      maxLength={200}
      defaultValue={apiKey.label}
      onKeyDown={(key) => {
        if (key.key !== "Enter" && key.key !== "Escape") return;
        key.preventDefault();
        if (key.key === "Escape") key.currentTarget.value = apiKey.label;
        key.currentTarget.blur();
      }}
      onBlur={({ target }) =>
        isOnlyAway(target) ||
        dispatch(event(":api-keys/set-label", { "api-key-id": apiKey.id, label: target.value }))
      }
    />
  );
}

function Label({ apiKey }: Props) {
  const { dispatch, text } = useApp();
  const isEditing = useQuery(":ui/setting-value", editingSetting(apiKey.id));
  const label = apiKey.label || text("api-keys/untitled", "Untitled key");
  if (apiKey["revoked-at"]) return <span className="muted">{label}</span>;
  if (isEditing) return <LabelField apiKey={apiKey} />;
  const rename = () => dispatch(event(":api-keys/start-rename", { "api-key-id": apiKey.id }));
  return (
    <button type="button" className="api-key-label" onClick={rename}>
      {label}
    </button>
  );
}

function RevokeButton({ apiKey: { id } }: Props) {
  const { text } = useApp();
  const flag = [":api-key-confirm-revoke?", id] as const;
  const isAsking = useQuery(":ui/toggled?", flag);
  return (
    <SecondaryButton
      small
      color={isAsking ? ":red-70" : undefined}
      loading={usePending(revokingKey(id))}
      onClick={isAsking ? event(":api-keys/revoke", { "api-key-id": id }) : event(":ui/toggle-on", { flag })}
    >
      {isAsking ? text("api-keys/confirm-revoke", "Confirm revoke") : text("api-keys/revoke", "Revoke")}
    </SecondaryButton>
  );
}

const Day = ({ date }: { readonly date: Date }) => (
  <time dateTime={date.toISOString()} title={date.toLocaleString()}>
    {dateText(date)}
  </time>
);

function KeyRow({ id }: { readonly id: string }) {
  const { text } = useApp();
  const apiKey = useQuery(":api-keys/by-id", id);
  if (!apiKey) return null;
  const { "last-used-at": usedAt, "revoked-at": revokedAt } = apiKey;
  const status = () => {
    if (revokedAt) return text("api-keys/revoked", "Revoked");
    if (apiKey["holds?"]) return text("api-keys/active", "Active");
    return text("api-keys/maker-left", "Off: its maker is no admin here any more");
  };
  return (
    <tr>
      <td>
        <Label apiKey={apiKey} />
      </td>
      <td className="muted">
        <Day date={apiKey["inserted-at"]} />
      </td>
      <td className="muted">{usedAt ? <Day date={usedAt} /> : text("api-keys/never", "Never")}</td>
      <td>{status()}</td>
      <td>{!revokedAt && <RevokeButton apiKey={apiKey} />}</td>
    </tr>
  );
}

export function KeyTable({ ids }: { readonly ids: readonly string[] }) {
  const { text } = useApp();
  return (
    <div className="api-keys">
      <table>
        <thead>
          <tr>
            <th>{text("api-keys/key", "Key")}</th>
            <th>{text("api-keys/created", "Created")}</th>
            <th>{text("api-keys/last-used", "Last Used")}</th>
            <th>{text("api-keys/status", "Status")}</th>
            <td />
          </tr>
        </thead>
        <tbody>
          {ids.map((id) => (
            <KeyRow key={id} id={id} />
          ))}
        </tbody>
      </table>
    </div>
  );
}
