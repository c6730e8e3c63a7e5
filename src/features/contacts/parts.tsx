import type { AppEvent } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { roleAllows } from "@model/sharing/rights";
import { useState } from "react";

export const useMayEditContacts = (projectId: string): boolean =>
  roleAllows(useQuery(":projects", projectId)?.role, ":contacts/update");

type DeleteButtonProps = {
  readonly label: string;
  readonly disabled: boolean;
  readonly onConfirm: AppEvent;
  /** What else loses it. */
  readonly warning?: string;
};

/** Asks at the first press, and deletes at the second. */
export function DeleteButton({ label, disabled, onConfirm, warning }: DeleteButtonProps) {
  const { dispatch, text } = useApp();
  const [isAsking, setIsAsking] = useState(false);
  return (
    <>
      {isAsking && warning && <p role="status">{warning}</p>}
      <SecondaryButton
        icon=":ui/trash"
        disabled={disabled}
        extraClass={isAsking ? "is-confirming-removal" : undefined}
        onClick={() => (isAsking ? dispatch(onConfirm) : setIsAsking(true))}
      >
        {isAsking ? text("contacts/confirm-removal", "Confirm removal?") : label}
      </SecondaryButton>
    </>
  );
}
