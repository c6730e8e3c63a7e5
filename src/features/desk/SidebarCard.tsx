import { type AppEvent, event } from "@client/core/loop/events";
import { topic } from "@client/core/routes/topics";
import { isGuest } from "@client/core/state/account";
import { useApp, useQuery } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { IconButton } from "@client/ui/buttons/IconButton";
import type { IconId } from "@client/ui/icons/Icon";
import { getIn } from "@model/data";
import { appName } from "@model/product/build";

type Card = {
  readonly title: string;
  readonly description?: string | undefined;
  readonly label?: string | undefined;
  readonly icon?: IconId;
  readonly action?: AppEvent | undefined;
  readonly isBusy?: boolean;
  readonly onDismiss?: AppEvent | undefined;
};

function useServiceCard(): Card | undefined {
  const card = useQuery(":desk/data")?.["sidebar-cta"];
  const item = [":sidebar-cta", card?.id ?? ""];
  if (useQuery(":ui/seen?", item) || !card?.title) return undefined;
  return {
    title: card.title,
    description: card.description,
    label: card["cta-label"],
    action: card.href ? event(":open-link", { href: card.href, target: "_blank" }) : undefined,
    onDismiss: card.id ? event(":ui/mark-seen", { item }) : undefined,
  };
}

function useUpdateCard(): Card | undefined {
  const { text } = useApp();
  const update = useQuery(":app-update");
  const item = ":app-update-progress";
  const percent = Math.floor(update?.percent ?? 0);
  if (useQuery(":ui/seen?", item) || !update?.["user-check?"] || update["forced?"] || percent <= 0)
    return undefined;
  return {
    title: text("desk.cta.upgrading/title", "Updating... (%1%)", [percent]),
    isBusy: true,
    onDismiss: event(":desk/dismiss", { item }),
  };
}

function useDesktopCard(): Card | undefined {
  const { text } = useApp();
  const isInApp = useQuery(":system/app?");
  const account = useQuery(":current-account");
  const isBusy = Boolean(getIn(useQuery(":mutation-status", ":account/login-token"), [":pending?"]));
  if (isInApp || isGuest(account)) return undefined;
  return {
    title: text("desk.cta.desktop/title", "%1 works best in the desktop app", [appName]),
    label: text("desk.cta.desktop/open", "Open in desktop app"),
    icon: ":settings/display",
    action: isBusy ? undefined : event(":open-app-with-token", { "to-topic": topic(":desk") }),
    isBusy,
  };
}

/** At most one call to action, at the foot of the desk's sidebar. */
export function SidebarCard() {
  const { text } = useApp();
  const card = [useServiceCard(), useUpdateCard(), useDesktopCard()].find(Boolean);
  if (!card) return null;
  return (
    <section className="desk-side-card">
      <header>
        <b>{card.title}</b>
        {card.onDismiss && (
          <IconButton
            icon=":ui/close"
            size={16}
            small
            tooltip={text("dismiss", "Dismiss")}
            onClick={card.onDismiss}
          />
        )}
      </header>
      {card.description && <p>{card.description}</p>}
      {(card.label || card.isBusy) && (
        <SecondaryButton small icon={card.icon} loading={card.isBusy} onClick={card.action}>
          {card.label}
        </SecondaryButton>
      )}
    </section>
  );
}
