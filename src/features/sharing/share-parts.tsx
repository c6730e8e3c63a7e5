/*
 * Holds the pieces from which the rows of the share dialog are built: role pickers, a row with
 * fixed columns, labels for what is shared, and the menu that revokes an invitation.
 * `NextRoleSelect` wraps `RoleSelect` and ties it to a stored setting, while other users of
 * `RoleSelect` handle the choice themselves. The labels look up names through queries, so a caller
 * passes only ids or levels.
 */
import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import type { SelectEntry } from "@client/ui/lists/Listbox";
import { MenuButton } from "@client/ui/overlays/MenuButton";
import { askFirst } from "@client/ui/overlays/prompt";
import { Select } from "@client/ui/pickers/Select";
import { classes } from "@client/ui/styles/colors";
import { usePending } from "@client/ui/use-pending";
import type { Level, Role } from "@model/sharing/roles";
import type { ReactNode } from "react";
import { givenRoles, roleDescription, roleLabel, shareTargetLabel } from "./roles";

/**
 * The class name replaces the default size rather than adding to it, so a caller who passes one
 * has to give the size as well.
 */
export function SmallSpinner({ className = "w1 h1" }: { readonly className?: string }) {
  const { text } = useApp();
  return (
    <span className={classes("loader", className)} role="status" aria-label={text("ui/loading", "Loading")} />
  );
}

type RoleSelectProps = {
  readonly role: Role;
  readonly offered: readonly Role[];
  readonly label: string;
  readonly align?: ":right";
  readonly onChange: (role: Role) => void;
};

/**
 * The current role needn't be among those offered. For an owner with the three given roles,
 * `activeValue` is undefined and no entry is marked, but the button still reads "Owner".
 */
export function RoleSelect({ role, offered, label, align, onChange }: RoleSelectProps) {
  const { text } = useApp();
  // Of the given roles only "admin" gets a description; for the others it is undefined.
  const entries = offered.map(
    (value): SelectEntry => ({
      value,
      label: roleLabel(text, value),
      description: roleDescription(text, value),
    }),
  );
  return (
    <Select
      noFrame
      align={align}
      aria-label={label}
      className="share-select"
      entries={entries}
      activeValue={offered.includes(role) ? role : undefined}
      activeLabel={roleLabel(text, role)}
      color={role === "admin" && !align ? "orange-60" : undefined}
      // Safe: the entries are made of roles.
      onSelect={({ value }) => onChange(value as Role)}
    />
  );
}

type NextRoleProps = {
  readonly setting: ":share-modal/role" | ":share-modal/link-role";
  /**
   * Takes "admin" out of the choice.
   */
  readonly forGuests?: boolean;
};

/** The role of the next link or invitation. */
export function NextRoleSelect({ setting, forGuests }: NextRoleProps) {
  const { dispatch, text } = useApp();
  // The setting may hold nothing yet or something that isn't a given role. It is looked up in
  // `givenRoles` before use, and whatever isn't found there counts as "author".
  const chosen = useQuery(":ui/setting-value", setting);
  return (
    <RoleSelect
      role={givenRoles.find((role) => role === chosen) ?? "author"}
      offered={givenRoles.filter((role) => !forGuests || role !== "admin")}
      label={text("share/role", "Role")}
      onChange={(value) => dispatch(event(":ui/set-value", { setting, value }))}
    />
  );
}

type RowProps = {
  readonly face: ReactNode;
  readonly name: ReactNode;
  readonly level: ReactNode;
  readonly access: ReactNode;
  readonly menu: ReactNode;
  readonly children?: ReactNode;
};

/** Links, invitations and people stand in the same columns. */
export const ShareRow = ({ face, name, level, access, menu, children }: RowProps) => (
  <li className="share-row">
    <div className="share-face">{face}</div>
    <div className="share-name">{name}</div>
    <div className="share-level">{level}</div>
    <div className="share-access">{access}</div>
    <div className="share-menu">{menu}</div>
    {children}
  </li>
);

/** A draft goes by its name, the other levels by their kind. */
export function LevelLabel({ level }: { readonly level: Level }) {
  const { text } = useApp();
  const draftId = level["draft-id"];
  return draftId ? (
    <DraftLabel id={draftId} />
  ) : (
    <span className="truncate">{shareTargetLabel(text, level)}</span>
  );
}

/**
 * Whether a draft is hidden is judged by the dialog's snapshot. The draft that the dialog itself
 * is about keeps its name even if it is hidden; other hidden ones appear only as "Hidden draft".
 */
export function DraftLabel({ id }: { readonly id: string }) {
  const { text } = useApp();
  const target = useQuery(":share-modal")?.target;
  const isHidden = target?.["hidden-draft-ids"].includes(id) && target["draft-id"] !== id;
  const info = useQuery(":share-modal/draft-info", id);
  // An info that isn't loaded and an empty description both end in the general word "Draft",
  // because the fallback below uses `||`.
  const name = info?.master ? text("share/main-draft", "Main draft") : info?.description;
  return (
    <span className="truncate">
      {isHidden ? text("share/hidden-draft", "Hidden draft") : name || text("share/draft", "Draft")}
    </span>
  );
}

type RevokeProps = { readonly id: string; readonly label: string; readonly of: string };

/**
 * `label` is the text of the menu's one entry, and `of` names the row in the button's accessible
 * label.
 */
export function RevokeMenu({ id, label, of }: RevokeProps) {
  const { text } = useApp();
  // The spinner takes the menu's place while the request for this id runs, so it can't be sent
  // twice from here. The hook stands in the first condition and is thus called at every render, as
  // React requires.
  if (usePending([":invitations/revoke", id])) return <SmallSpinner />;
  const info = text(
    "share/revoke-info",
    "Nobody can join with it any more. Those who already did keep their access.",
  );
  // Choosing the entry only opens the question; the event goes out once it is confirmed.
  const revoke = askFirst(text, event(":invitations/revoke", { id }), info);
  return (
    <MenuButton
      autoFlip
      aria-label={text("share/options", "Options for %1", [of])}
      items={[{ label, "label-color": "red-70", "on-click": revoke }]}
    />
  );
}
