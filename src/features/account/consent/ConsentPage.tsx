/*
 * Puts the question on screen whether another website may learn the writer's name and email
 * address. `ConsentPage` lets only a signed-in account through, `Request` finds the asking client,
 * and `Question` shows its name above two buttons. The buttons just dispatch events; the handlers
 * beside this screen send the answer and raise the flag that locks the buttons here.
 */
import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { accountScreen } from "@client/shell/places";
import { PrimaryButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { LoadingDots } from "@client/ui/displays/Dots";
import { useAnswers } from "@client/ui/use-answers";
import { usePending } from "@client/ui/use-pending";
import { lookup } from "@model/data";
import { SignInFrame } from "../sign-in/SignInFrame";
import { answeredFlag } from "./consent-events";

function Question({ clientName }: { readonly clientName: string }) {
  const { text } = useApp();
  const account = useQuery(":current-account");
  // Stays raised once an answer is on its way, so neither button can send a second one while the
  // browser is leaving.
  const isAnswered = useQuery(":ui/toggled?", answeredFlag);
  // Pending from the click on Allow until the mutation ends. Decline is disabled meanwhile, or
  // both answers could go out for one request.
  const isAllowing = usePending(":account/login-token");
  return (
    <>
      <p className="f5 lh-copy">
        {text("oauth/the-website", "The website")} <strong>{clientName}</strong>{" "}
        {text(
          "oauth/is-requesting",
          "is requesting access to your data at Kestrane. Do you want to proceed?",
        )}
      </p>
      <p className="f7 muted">{text("oauth/what", "It will learn your name and your email address.")}</p>
      <div className="flex gap2">
        <PrimaryButton
          fullWidth
          extraClass="sign-in-button flex-s1"
          disabled={isAnswered}
          loading={isAllowing}
          onClick={event(":oauth-idp/allow")}
        >
          {text("oauth/allow", "Allow")}
        </PrimaryButton>
        <SecondaryButton
          fullWidth
          extraClass="sign-in-button flex-s1"
          disabled={isAnswered || isAllowing}
          onClick={event(":oauth-idp/decline")}
        >
          {text("oauth/decline", "Decline")}
        </SecondaryButton>
      </div>
      <p className="f7 muted tc">
        {text("oauth/signed-in-as", "You are signed in as")} {account?.name ?? account?.email}
      </p>
    </>
  );
}

function Request() {
  const { text } = useApp();
  const clientId = lookup(useQuery(":oauth-idp/params") ?? undefined, "client_id");
  // Without a client id the argument list is empty, and the check for loading below is skipped, so
  // the page reports missing information instead of showing dots forever.
  const [client] = useAnswers(":oauth-idp/client", clientId ? [clientId] : []);
  // A client that has been fetched but has no `info` passes this line and gets the message below.
  if (clientId && client?.["remote/last-fetched-at"] === undefined) return <LoadingDots center />;
  if (!client?.info) return <p className="f5">{text("oauth/no-client", "Client information missing")}</p>;
  return <Question clientName={client.info} />;
}

/** Another website asks who the writer is. */
function ConsentPage() {
  const isSignedIn = Boolean(useQuery(":current-account"));
  return (
    <SignInFrame home="/">
      <h1>Corvance</h1>
      {isSignedIn && <Request />}
    </SignInFrame>
  );
}

accountScreen(":oauth-idp/authorize", ConsentPage);
