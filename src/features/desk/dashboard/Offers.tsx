import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { PrimaryButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { IconButton } from "@client/ui/buttons/IconButton";
import { helpPath } from "@model/help/articles";
import "./rating";

export function RatingPrompt() {
  const { text } = useApp();
  if (!useQuery(":desk/asks-for-rating?")) return null;
  return (
    <section className="desk-offer">
      <div>
        <p aria-hidden>{text("desk/stars", "⭐️⭐️⭐️⭐️⭐️")}</p>
        <h2>{text("desk/enjoying", "Enjoying Kestrane?")}</h2>
        <p>
          {text("desk/rating-request", "Would you support us by leaving a quick rating on the App Store? ")}
          <br />
          {text(
            "desk/rating-reason",
            "It only takes 2 clicks. As a small, independent software company, your support would mean a lot!",
          )}
        </p>
      </div>
      <PrimaryButton onClick={event(":desk/rate-app", {})}>
        {text("desk/rate", "Yes, leave a rating")}
      </PrimaryButton>
      <SecondaryButton onClick={event(":desk/rate-app", { "later?": true })}>
        {text("desk/rate-later", "I'm busy, maybe later")}
      </SecondaryButton>
    </section>
  );
}

const BANNER = ":production-banner";

export function ProductionBanner() {
  const { text } = useApp();
  const isPlumetta = useQuery(":plumetta?");
  const isOn = useQuery(":feature-enabled?", ":breakdown-mode");
  const isHidden = useQuery(":ui/seen?", BANNER);
  if (isPlumetta || isOn || isHidden) return null;
  return (
    <section className="desk-offer">
      <div>
        <h2>{text("desk/production-ad-title", "Launch: Take your script into production")}</h2>
        <p>
          {text(
            "desk/production-ad",
            "With breakdowns, scheduling, and more... Free during the private beta.",
          )}
        </p>
      </div>
      <PrimaryButton small onClick={event(":production/activate")}>
        {text("desk/activate-production", "Activate Production Features")}
      </PrimaryButton>
      <SecondaryButton
        small
        onClick={event(":open-link", { "backend-path": helpPath("production"), target: "_blank" })}
      >
        {text("learn-more", "Learn more")}
      </SecondaryButton>
      <IconButton
        icon=":ui/close"
        size={16}
        small
        aria-label={text("desk/hide-production-banner", "Hide production banner")}
        onClick={event(":ui/mark-seen", { item: BANNER })}
      />
    </section>
  );
}
