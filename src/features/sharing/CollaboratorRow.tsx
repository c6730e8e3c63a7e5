import { event } from "@client/core/loop/events";
import { knownScript, scriptName } from "@client/core/records/script-records";
import { type App, useApp, useQuery } from "@client/core/views/view";
import { useOpenScript } from "@client/shell/use-open-script";
import { Avatar } from "@client/ui/displays/Avatar";
import { Icon, type IconId } from "@client/ui/icons/Icon";
import { MenuButton } from "@client/ui/overlays/MenuButton";
import type { MenuItem } from "@client/ui/overlays/menu-item";
import { useOpen } from "@client/ui/overlays/open-flag";
import { PopoverAround } from "@client/ui/overlays/Popover";
import { PalettePicker } from "@client/ui/pickers/ColorPicker";
import { usePending } from "@client/ui/use-pending";
import { type Collaborator, collabForDraft } from "@features/drafts/collaborators";
import { implies } from "@model/sharing/roles";
import { colorOfWriter, writerColors } from "@model/sharing/writer-colors";
import { colorFlag, roleChangeKey } from "./collaborator-changes";
import { givenRoles, leavingInfo, roleLabel } from "./roles";
import { DraftLabel, LevelLabel, RoleSelect, ShareRow, SmallSpinner } from "./share-parts";

type Rights = {
  readonly isOwn: boolean;
  readonly canManage: boolean;
  readonly leaving: ReturnType<typeof leavingInfo>;
  readonly isLoading: boolean;
};

function menuItems(
  text: App["text"],
  grant: Collaborator,
  { isOwn, canManage, leaving, isLoading }: Rights,
): MenuItem[] {
  const removal = !isOwn
    ? text("share/revoke", "Revoke")
    : grant["project-id"]
      ? text("share/leave-project", "Remove myself from project")
      : text("share/leave-script", "Remove myself from script");
  const color: MenuItem = {
    label: text("share/change-color", "Change color"),
    "on-click": event(":ui/toggle-on", { flag: colorFlag(grant.id) }),
  };
  const remove: MenuItem = {
    label: removal,
    ...(grant.role === "owner"
      ? { "disabled?": true, description: text("share/owner-keeps", "Whoever owns it keeps it") }
      : { "label-color": "red-70", "loading?": isLoading }),
    "on-click": event(":ui.prompt/open", {
      message: text("ui/are-you-sure", "Are you sure?"),
      ...leaving,
      then: event(":collaborators/remove", { "collab-id": grant.id, "self?": isOwn }),
    }),
  };
  return [...(canManage ? [color] : []), ...(grant.role === "owner" && isOwn ? [] : [remove])];
}

type RowProps = {
  /** All of one account's. */
  readonly grants: readonly [Collaborator, ...Collaborator[]];
  readonly isProject: boolean;
  readonly canManage: boolean;
  /** What they own in the project is still on its way, and the question before they go names it. */
  readonly isLoading: boolean;
};

export function CollaboratorRow({ grants, isProject, canManage: isAdmin, isLoading }: RowProps) {
  const { dispatch, text } = useApp();
  const accountId = grants[0]["account-id"];
  const name = useQuery(":account-info", accountId)?.name ?? "";
  const ownId = useQuery(":current-account")?.id;
  const isOwn = ownId === accountId;
  const draftId = useQuery(":edited-draft")?.id;
  const mainId = useOpenScript()?.["master-id"];
  const expandedFlag = [":share-modal/expanded", accountId];
  const isExpanded = useOpen(expandedFlag) || grants.length <= 3;
  const applying = isProject
    ? (grants.find((each) => each["project-id"]) ?? grants.find((each) => each["script-id"]))
    : draftId && collabForDraft(grants, draftId, mainId);
  const grant = applying || grants[0];
  const target = useQuery(":share-modal")?.target;
  const isProjectAdmin = target?.collabs.some(
    (each) => each["project-id"] && each["account-id"] === ownId && implies(each.role, "admin"),
  );
  // Who has only one of its scripts, or only writes in the project, changes nobody's place there.
  const canManage = isAdmin && Boolean(!grant["project-id"] || isProjectAdmin);
  const others = grants.filter(
    (other) =>
      other !== grant && (!implies(grant.role, other.role) || (other["draft-id"] && !other.info?.["auto?"])),
  );
  const makers = target?.["unmerged-by"] ?? [];
  // The copies go with the main draft.
  const isCopyAlone = grant["draft-id"] && grant["draft-id"] !== mainId;
  const unmerged = isCopyAlone ? 0 : makers.filter((id) => id === accountId).length;
  const scripts = useQuery(":scripts/all");
  const stubs = useQuery(":scripts/stale-all");
  const owned = grants.flatMap(({ role, "script-id": id }) => {
    const script = grant["project-id"] && role === "owner" && id && knownScript(scripts, stubs, id);
    return script ? scriptName(script, text) : [];
  });
  const leaving = leavingInfo(text, { copies: unmerged, owned, ...(!isOwn && { name }) });
  const items = canManage || isOwn ? menuItems(text, grant, { isOwn, canManage, leaving, isLoading }) : [];
  return (
    <ShareRow
      face={<Face grant={grant} canManage={canManage} />}
      name={
        <>
          <span className="truncate">{name}</span>
          {grant.info?.["guest?"] && <small>{text("share/guest", "Guest")}</small>}
        </>
      }
      level={
        <>
          <LevelLabel level={grant} />
          {!isExpanded && others.length > 0 && (
            <button
              type="button"
              className="semibold"
              onClick={() => dispatch(event(":ui/toggle", { flag: expandedFlag }))}
            >
              +{others.length}
            </button>
          )}
        </>
      }
      access={<GrantRole grant={grant} name={name} canManage={canManage} />}
      menu={
        items.length > 0 && (
          <MenuButton autoFlip aria-label={text("share/options", "Options for %1", [name])} items={items} />
        )
      }
    >
      {isExpanded &&
        others.map((other) => (
          <div key={other.id} className="share-other">
            <GrantSubject grant={other} />
            <span>{roleLabel(text, other.role)}</span>
          </div>
        ))}
    </ShareRow>
  );
}

function Face({ grant, canManage }: { readonly grant: Collaborator; readonly canManage: boolean }) {
  const { dispatch, text } = useApp();
  const id = grant["account-id"];
  const color = grant.info?.color ?? colorOfWriter(id);
  const avatar = <Avatar member={{ ...useQuery(":account-info", id), id, color }} size={1.75} />;
  if (!canManage) return avatar;
  const flag = colorFlag(grant.id);
  const picker = (
    <PalettePicker
      horizontal
      noneButton={false}
      style={{}}
      color={color}
      palette={writerColors}
      colorClassFn={(each) => `bg-collab-${each}`}
      onPick={(picked = color) =>
        dispatch(event(":collaborators/set-color", { "collab-id": grant.id, color: picked }))
      }
    />
  );
  return (
    <PopoverAround open={flag} shadow anchorCorner="bottom left" popoverCorner="top left" content={picker}>
      <button type="button" className="flex br-100" onClick={() => dispatch(event(":ui/toggle", { flag }))}>
        {avatar}
        <span className="off-screen">{text("share/change-color", "Change color")}</span>
      </button>
    </PopoverAround>
  );
}

type GrantRoleProps = { readonly grant: Collaborator; readonly name: string; readonly canManage: boolean };

function GrantRole({ grant, name, canManage }: GrantRoleProps) {
  const { dispatch, text } = useApp();
  const isChanging = usePending(roleChangeKey(grant.id));
  if (grant.role === "owner" || !canManage) return roleLabel(text, grant.role);
  const select = (
    <RoleSelect
      align=":right"
      role={grant.role}
      offered={givenRoles.filter(
        (role) => role !== grant.role && !(role === "admin" && grant.info?.["guest?"]),
      )}
      label={text("share/role-of", "Role of %1", [name])}
      onChange={(role) => dispatch(event(":collaborators/set-role", { "collab-id": grant.id, role }))}
    />
  );
  // It stays, since it has the keyboard.
  return (
    <>
      {isChanging && <SmallSpinner />}
      {select}
    </>
  );
}

function GrantSubject({ grant }: { readonly grant: Collaborator }) {
  const { text } = useApp();
  const title = useQuery(":share-modal/title", grant)?.trim();
  if (grant["draft-id"]) return <DraftLabel id={grant["draft-id"]} />;
  const icon: IconId = grant["project-id"] ? ":phosphor/squares-four" : ":desk/scripts";
  return (
    <span className="flex-c gap1 minw-0">
      <Icon icon={icon} size={12} color=":strong-muted" />
      <span className="truncate">{title || <i>{text("share/untitled", "Untitled")}</i>}</span>
    </span>
  );
}
