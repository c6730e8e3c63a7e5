import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { keepCaret } from "@client/core/window/leaving";
import { Avatar } from "@client/ui/displays/Avatar";
import { assistantAccountId } from "@model/product/assistant";

/** Those who are online come first. Five fit; of more, four are shown and the rest is counted. */
export function shownCollaborators(accounts: readonly string[], online: ReadonlySet<string | undefined>) {
  const people = accounts
    .filter((id) => id !== assistantAccountId)
    .sort((a, b) => Number(online.has(b)) - Number(online.has(a)));
  const shown = people.length > 5 ? people.slice(0, 4) : people;
  return { shown, others: people.length - shown.length };
}

function Collaborator({
  id,
  isOnline,
  isSelf,
}: {
  readonly id: string;
  readonly isOnline: boolean;
  readonly isSelf: boolean;
}) {
  const { dispatch } = useApp();
  const account = useQuery(":account-info", id);
  const face = <Avatar member={{ ...account, id }} size={1.75} online={isOnline} onlineIndicator />;
  if (!isOnline || isSelf) return face;
  return (
    <button
      type="button"
      className="flex br-100"
      onMouseDown={keepCaret}
      onClick={() => dispatch(event(":focus/scroll-to", { "account-id": id, "main?": true, "focus?": true }))}
    >
      {face}
    </button>
  );
}

/** The faces of those who have the open draft. A click on somebody who is online leads to where they write. */
export function CollaboratorAvatars() {
  const accounts = useQuery(":current-draft/collab-accounts") ?? [];
  const self = useQuery(":current-account")?.id;
  const online = new Set([self, ...useQuery(":collab/accounts")]);
  const { shown, others } = shownCollaborators(accounts, online);
  return (
    <div className="collaborators">
      {shown.map((id) => (
        <Collaborator key={id} id={id} isOnline={online.has(id)} isSelf={id === self} />
      ))}
      {others > 0 && <span className="avatar h1p75 w1p75 bg-ui-off muted f9">+ {others}</span>}
    </div>
  );
}
