/*
 * Draws the buttons for signing in with a provider and the legal sentence under the forms. Both
 * depend on the service facts: without configured providers there are no buttons and the sentence
 * doesn't mention them. A click sends the provider to the login handler, which leaves for the
 * provider's page.
 */
import { event } from "@client/core/loop/events";
import type { Topic } from "@client/core/routes/topics";
import { useApp, useQuery } from "@client/core/views/view";
import { LegalLinks, useHasLegalPages } from "@client/shell/LegalLinks";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { type Provider, serviceFacts } from "@model/product/service-facts";

export const useServiceFacts = () => serviceFacts(useQuery(":extra-data"));

const names = { ":apple": "Apple", ":google": "Google" } as const;

type OauthButtonProps = {
  readonly provider: Provider;
  readonly label?: string | undefined;
  readonly nextTopic?: Topic | undefined;
};

function OauthButton({ provider, label, nextTopic }: OauthButtonProps) {
  // The next topic is wrapped in an event, which the login handler keeps as an intent until the
  // visitor is back. Without a topic the spread below adds nothing, and no intent is set.
  const following = nextTopic && { event: event(":transition", { topic: nextTopic }) };
  return (
    <SecondaryButton
      transparent
      icon={provider === ":apple" ? ":logo/apple" : ":logo/google"}
      extraClass="sign-in-button sign-in-provider"
      onClick={event(":login/oauth", { provider, ...following })}
    >
      {label ?? names[provider]}
    </SecondaryButton>
  );
}

/** The providers that the service is set up for; nothing when there is none. */
export function Providers({
  spelledOut,
  nextTopic,
}: {
  readonly spelledOut?: boolean;
  readonly nextTopic?: Topic | undefined;
}) {
  const { text } = useApp();
  const providers = useServiceFacts()["sign-in-providers"];
  // Covers a missing list and an empty one, so the “or” never stands alone. It has to come after
  // the hooks, which must run in the same order at every render.
  if (!providers?.length) return null;
  return (
    <>
      <div className="sign-in-or">{text("session/or", "or")}</div>
      <div className="sign-in-providers">
        {providers.map((provider) => (
          <OauthButton
            key={provider}
            provider={provider}
            nextTopic={nextTopic}
            label={
              spelledOut ? text("session/continue-with", "Continue with %1", [names[provider]]) : undefined
            }
          />
        ))}
      </div>
    </>
  );
}

export function LegalNotice() {
  const { text } = useApp();
  const hasPages = useHasLegalPages();
  const hasProviders = useServiceFacts()["sign-in-providers"]?.length;
  if (!hasPages) return null;
  // The sentence is put together from separate texts. The spaces between them are part of the
  // texts, so a translation has to keep them.
  return (
    <p className="sign-in-legal">
      {hasProviders
        ? text("session/legal-with-providers", "By creating an account or continuing with Apple or Google")
        : text("session/legal", "By creating an account")}
      {text("session/legal-agree", " you acknowledge that you have read and agree with our ")}
      <LegalLinks
        terms={text("session/terms", "Terms and Conditions")}
        privacy={text("session/privacy", "Privacy Policy")}
        and={text("session/and", " and ")}
      />
      .
    </p>
  );
}
