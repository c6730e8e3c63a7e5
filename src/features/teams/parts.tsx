import { type AppEvent, event } from "@client/core/loop/events";
import type { Text } from "@client/core/views/translation";
import { useApp, useQuery } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { LoadingDots } from "@client/ui/displays/Dots";
import { TextInput } from "@client/ui/inputs/TextInput";
import type { MenuItem } from "@client/ui/overlays/menu-item";
import { usePending } from "@client/ui/use-pending";
import type { Keyword } from "@model/data";
import type { ReactNode } from "react";
import type { Member } from "./groups";

export const Waiting = () => (
  <div className="flex-cc pv4">
    <LoadingDots size={16} />
  </div>
);

export const Nothing = ({ children }: { readonly children: ReactNode }) => (
  <p className="team-nothing">{children}</p>
);

type MemberRowProps = { readonly member: Member; readonly badge?: ReactNode; readonly children: ReactNode };

/** Children stand at the right end. */
export const MemberRow = ({ member, badge, children }: MemberRowProps) => (
  <li className="team-member">
    <div className="minw-0">
      <p className="flex-c gap2">
        <span className="truncate">{member.name || member.email}</span>
        {badge && <span className="team-badge">{badge}</span>}
      </p>
      {member.name && <p className="f8 muted truncate">{member.email}</p>}
    </div>
    {children}
  </li>
);

export const addressesHint = (text: Text): string =>
  text(
    "team/multiple-members",
    "You can enter multiple email addresses or drop a .csv/.txt file onto this area",
  );

export const removalItem = (
  text: Text,
  question: string,
  member: { readonly name?: string | null; readonly email: string },
  then: AppEvent,
  isDisabled: boolean,
): MenuItem => ({
  label: text("team/remove-member", "Remove"),
  icon: ":ui/trash",
  "disabled?": isDisabled,
  "on-click": event(":ui.prompt/open", { message: question, info: member.name || member.email, then }),
});

type NameFormProps = {
  readonly setting: Keyword;
  readonly elementId: string;
  /** The name so far, which there is no point in sending. */
  readonly current?: string;
  readonly placeholder: string;
  readonly button: string;
  readonly onSubmit: AppEvent;
  /** The action that `onSubmit` sends. */
  readonly actionId: Keyword;
};

export function NameForm({
  setting,
  elementId,
  current = "",
  placeholder,
  button,
  onSubmit,
  actionId,
}: NameFormProps) {
  const { dispatch } = useApp();
  const typed = useQuery(":ui/setting-value", setting);
  const isSending = usePending(actionId);
  const shown = typeof typed === "string" ? typed : current;
  const isReady = shown.trim() !== "" && shown.trim() !== current;
  return (
    <div className="team-name-form">
      <TextInput
        setting={setting}
        id={elementId}
        aria-label={placeholder}
        placeholder={placeholder}
        defaultValue={shown}
        disabled={isSending}
        autocompleteOff
        onKeyDown={(key) => {
          if (key.key === "Enter" && isReady) dispatch(onSubmit);
        }}
      />
      <SecondaryButton disabled={!isReady} loading={isSending} onClick={onSubmit}>
        {button}
      </SecondaryButton>
    </div>
  );
}
