/*
 * Tells a guest that an account opens all areas, and offers the sign-up. Queried values pick the
 * explanation, the loading state of the first button and whether a second one leads back to a
 * document. Signing up goes out as an event, while the way back calls `transition` directly.
 */
import { event } from "@client/core/loop/events";
import { topic } from "@client/core/routes/topics";
import { useApp, useQuery } from "@client/core/views/view";
import { assetUrl } from "@client/ui/asset-url";
import { PrimaryButton, SecondaryButton } from "@client/ui/buttons/buttons";

/** What a guest gets in place of the areas that need an account. */
export function GuestAccessNotice() {
  const { text, transition } = useApp();
  // The settings may be absent, in which case this is undefined instead of an error. Without an id
  // the second button is left out, since it would have no draft to open.
  const draftId = useQuery(":settings")?.["last-draft-id"];
  const isPlumetta = useQuery(":plumetta?");
  // The sign-up button shows as loading while the session is being logged out, not while a sign-up
  // request runs.
  const isLoggingOut = useQuery(":session/logging-out?");
  return (
    <section className="sign-in-form guest-notice">
      <h2 className="flex items-center gap2 f4 semibold">
        <img src={assetUrl("/img/logo.svg")} width={32} height={32} alt="" />
        {text("welcome/guest-access", "Guest access")}
      </h2>
      <p>
        {text("welcome/guest", "You are signed in as a guest. To access all areas, create a free account.")}
      </p>
      <p className="muted">
        {isPlumetta
          ? text(
              "welcome/guest-explanation-plumetta",
              "Plumetta is the all-in-one writing app built for productivity, collaboration, and more joyful writing.",
            )
          : text(
              "welcome/guest-explanation-kes-trane",
              "Kestrane goes beyond formatting, with intuitive story building tools and real-time collaboration.",
            )}
      </p>
      <PrimaryButton
        extraClass="sign-in-button"
        loading={isLoggingOut}
        onClick={event(":sharing/guest-sign-up")}
      >
        {text("session/sign-up", "Sign up")}
      </PrimaryButton>
      {draftId && (
        <SecondaryButton extraClass="sign-in-button" onClick={() => transition(topic(":drafts", draftId))}>
          {text("welcome/back-to-document", "Back to the document")}
        </SecondaryButton>
      )}
    </section>
  );
}
