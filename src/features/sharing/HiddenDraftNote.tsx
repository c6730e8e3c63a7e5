import { event } from "@client/core/loop/events";
import { useMay } from "@client/core/views/use-may";
import { useApp } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { MemberAvatarStack } from "@client/ui/displays/AvatarStack";
import { Icon } from "@client/ui/icons/Icon";
import { useAnswers } from "@client/ui/use-answers";
import { usePending } from "@client/ui/use-pending";
import type { Collaborator } from "@features/drafts/collaborators";

const MOST_NAMED = 3;

type Props = { readonly draftId: string; readonly hidden: readonly Collaborator[] };

export function HiddenDraftNote({ draftId, hidden }: Props) {
  const { text } = useApp();
  const mayPublish = useMay(":drafts/publish", { "draft-id": draftId });
  const named = hidden.slice(0, MOST_NAMED);
  const accounts = useAnswers(
    ":account-info",
    named.map((grant) => grant["account-id"]),
  );
  const publish = event(":drafts/?publish", { "draft-id": draftId });
  return (
    <div className="share-hidden-note">
      <MemberAvatarStack members={named} size={1.75} />
      <div className="minw-0 flex-g1 f8">
        <p className="flex-c gap1 medium">
          <Icon icon=":phosphor/eye-closed" size={12} color=":muted" />
          {hidden.length === 1
            ? text("share/hidden-for-one", "Hidden for another collaborator")
            : text("share/hidden-for-many", "Hidden for %1 other collaborators", [hidden.length])}
        </p>
        <p className="muted">
          {accounts.map((account) => account?.name ?? "").join(", ")}
          {hidden.length > MOST_NAMED && ` ${text("share/and-more", "and more.")}`}
        </p>
      </div>
      <SecondaryButton small loading={usePending(":drafts/publish")} disabled={!mayPublish} onClick={publish}>
        {text("share/publish", "Publish")}
      </SecondaryButton>
    </div>
  );
}
