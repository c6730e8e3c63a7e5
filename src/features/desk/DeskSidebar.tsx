import { event } from "@client/core/loop/events";
import { displayTitle, draftToOpen } from "@client/core/records/script-records";
import { topic } from "@client/core/routes/topics";
import type { Account } from "@client/core/state/account";
import { useApp, useQuery } from "@client/core/views/view";
import { isPlaced, Placed } from "@client/shell/places";
import { IconButton } from "@client/ui/buttons/IconButton";
import { Avatar } from "@client/ui/displays/Avatar";
import { Icon, type IconId } from "@client/ui/icons/Icon";
import { MenuButton } from "@client/ui/overlays/MenuButton";
import { useOpen } from "@client/ui/overlays/open-flag";
import { classes } from "@client/ui/styles/colors";
import type { Keyword } from "@model/data";
import type { MouseEvent, ReactNode } from "react";
import { useDeskReviews } from "./reviews/desk-reviews";
import { scriptIcon } from "./scripts/script-parts";

const MOST_QUICKLINKS = 5;

export const DeskSidebar = () => (
  <aside id="desk-sidebar" className="desk-side">
    <AccountMenu />
    <TabEntries />
    <HelpEntries />
    <Quicklinks />
    <Placed at="desk/sidebar-card" />
  </aside>
);

/** A phone has no sidebar: there they stand on the account's page, below what else the sidebar's menu offers. */
export function HelpEntries({ children }: { readonly children?: ReactNode }) {
  const { dispatch, text } = useApp();
  return (
    <ul className="desk-entries">
      {children}
      <Entry
        label={text("desk/support", "support")}
        icon=":phosphor/question"
        onClick={(click) => dispatch(click.altKey ? event(":desk/activate-support") : event(":support/open"))}
      />
      <Entry
        label={text("desk/whats-new", "What's new?")}
        icon=":phosphor/confetti"
        onClick={() => dispatch(event(":desk/show-release-notes"))}
      >
        <NewReleases />
      </Entry>
    </ul>
  );
}

function NewReleases() {
  const count = useQuery(":unseen-release-note-count");
  return count ? <span className="desk-count is-new">{count}</span> : null;
}

const managesTeams = (account: Account | null | undefined): boolean =>
  Boolean(account?.["team-admin?"] || account?.["organization-admin?"]);
const openTeams = event(":ui/toggle-on", { flag: ":team-management/open?" });

export function TeamsEntry() {
  const { dispatch } = useApp();
  const isManager = managesTeams(useQuery(":current-account"));
  if (!isManager || !isPlaced("teams/menu-label")) return null;
  return (
    <Entry
      label={<Placed at="teams/menu-label" />}
      icon=":phosphor/users"
      onClick={() => dispatch(openTeams)}
    />
  );
}

const accountFlag = ":desk/account-menu?";

function AccountMenu() {
  const { dispatch, text } = useApp();
  const account = useQuery(":current-account");
  const isOpen = useOpen(accountFlag);
  const trigger = (
    <button
      type="button"
      className="desk-account"
      aria-haspopup="menu"
      aria-expanded={isOpen}
      onClick={() => dispatch(event(":ui/toggle", { flag: accountFlag }))}
    >
      <Avatar member={account ?? {}} size={1.5} />
      <span className="truncate">{account?.name || account?.email}</span>
      <Icon icon=":caret/down" size={12} />
    </button>
  );
  return (
    <MenuButton
      button={trigger}
      buttonClass="minw-0"
      popoverFlag={accountFlag}
      anchorCorner="bottom left"
      menuCorner="top left"
      items={[
        {
          label: text("desk/account-settings", "Account Settings"),
          icon: ":phosphor/gear-six",
          "on-click": event(":settings/open", { tab: ":account/profile" }),
        },
        managesTeams(account) && {
          label: <Placed at="teams/menu-label" />,
          key: "teams",
          icon: ":phosphor/users",
          "on-click": openTeams,
        },
        { label: ":separator" },
        {
          label: text("settings/sign-out", "Sign out"),
          icon: ":settings/sign-out",
          "on-click": event(":logout", { "prompt?": true }),
        },
      ]}
    />
  );
}

/** Only for somebody who is asked for reviews. */
export function ReviewsEntry() {
  const { text, transition } = useApp();
  const isSelected = useQuery(":desk/tab") === ":reviews";
  const reviews = useDeskReviews();
  const waiting = reviews.filter((review) => !review["resolved-at"]).length;
  if (reviews.length === 0 && !isSelected) return null;
  return (
    <Entry
      label={text("reviews", "Reviews")}
      icon=":sidebar/reviews"
      isSelected={isSelected}
      onClick={() => transition(topic(":desk", ":reviews"))}
    >
      {waiting > 0 && <span className="desk-count">{waiting}</span>}
    </Entry>
  );
}

function TabEntries() {
  const { text, transition } = useApp();
  const current = useQuery(":desk/tab");
  const pinned = useQuery(":desk/pinned-scripts").length;
  const leadsTo = (tab: Keyword | null) => ({
    isSelected: tab === current,
    onClick: () => transition(tab ? topic(":desk", tab) : topic(":desk")),
  });
  return (
    <ul className="desk-entries">
      <Entry label={text("desk/tab-dashboard", "dashboard")} icon=":phosphor/gauge" {...leadsTo(null)} />
      <Entry label={text("desk/tab-scripts", "scripts")} icon=":phosphor/file" {...leadsTo(":documents")}>
        <IconButton
          icon=":ui/plus"
          size={16}
          small
          tooltip={text("desk/new-script", "New Script")}
          onClick={event(":scripts/new")}
        />
      </Entry>
      <Entry
        label={text("desk/tab-projects", "projects")}
        icon=":phosphor/squares-four"
        {...leadsTo(":projects")}
      />
      {pinned > 0 && (
        <Entry label={text("pinned", "Pinned")} icon=":phosphor/push-pin" {...leadsTo(":starred")}>
          <span className="desk-count">{pinned}</span>
        </Entry>
      )}
      <ReviewsEntry />
    </ul>
  );
}

type EntryProps = {
  readonly label: ReactNode;
  readonly icon: IconId;
  readonly onClick: (click: MouseEvent) => void;
  readonly isSelected?: boolean;
  /** At the right end. */
  readonly children?: ReactNode;
};

const Entry = ({ label, icon, onClick, isSelected, children }: EntryProps) => (
  <li className={classes("desk-entry", isSelected && "is-on")}>
    <button
      type="button"
      className="desk-opener"
      aria-current={isSelected ? "page" : undefined}
      onClick={onClick}
    >
      <Icon icon={icon} size={16} noColor />
      <span className="desk-entry-label truncate">{label}</span>
    </button>
    {children}
  </li>
);

function Quicklinks() {
  const { text, navigate, transition } = useApp();
  const pinned = useQuery(":desk/pinned-scripts");
  if (pinned.length === 0) return null;
  return (
    <section aria-labelledby="desk-quicklinks">
      <h2 id="desk-quicklinks">{text("desk/quicklinks", "Quicklinks")}</h2>
      <ul className="desk-entries is-quick">
        {pinned.slice(0, MOST_QUICKLINKS).map((script) => {
          const draftId = draftToOpen(script, undefined);
          return (
            <Entry
              key={script.id}
              label={displayTitle(script, text)}
              icon={scriptIcon(script)}
              onClick={(click) => draftId && navigate(topic(":drafts", draftId))(click)}
            />
          );
        })}
      </ul>
      {pinned.length > MOST_QUICKLINKS && (
        <button
          type="button"
          className="link-button f8 mt2 ml2p5"
          onClick={() => transition(topic(":desk", ":starred"))}
        >
          {text("desk/show-all-pinned", "Show all pinned (%1)", [pinned.length])}
        </button>
      )}
    </section>
  );
}
