import { event } from "@client/core/loop/events";
import { displayTitle } from "@client/core/records/script-records";
import { topic } from "@client/core/routes/topics";
import { useApp, useQuery } from "@client/core/views/view";
import { accountScreen } from "@client/shell/places";
import { PrimaryButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { Icon } from "@client/ui/icons/Icon";
import { usePending } from "@client/ui/use-pending";
import { LegalNotice, Providers } from "@features/account/sign-in/providers";
import { SignInFrame } from "@features/account/sign-in/SignInFrame";
import { canAccept, invitedTopic, type LoadedInvitation } from "./accept";
import { SmallSpinner } from "./share-parts";

type InvitationProps = { readonly invitation: LoadedInvitation };

function InvitationScreen() {
  const shown = useQuery(":topic");
  const token = (shown?.[0] === ":collaborate" && shown[1]) || "";
  return (
    <SignInFrame>
      <div className="invitation">
        <Content token={token} />
      </div>
    </SignInFrame>
  );
}

function Content({ token }: { readonly token: string }) {
  const { text, transition } = useApp();
  const invitation = useQuery(":invitations/by-token", token);
  const isSignedIn = canAccept(useQuery(":current-account"));
  if (!invitation || invitation["remote/loading?"]) return <Spinner />;
  if (invitation["accepted-at"]) {
    return (
      <>
        <h1>{text("invitations/already-accepted", "This invitation has already been accepted.")}</h1>
        <Shared invitation={invitation} />
        {isSignedIn ? (
          <PrimaryButton extraClass="sign-in-button" onClick={() => transition(invitedTopic(invitation))}>
            {invitation["project-id"]
              ? text("invitations/open-project", "Open project")
              : text("invitations/open-document", "Open document")}
          </PrimaryButton>
        ) : (
          <SignIn token={token} />
        )}
      </>
    );
  }
  if (!invitation.info) {
    return (
      <>
        <h1>{text("invitations/invalid", "This invitation is no longer valid.")}</h1>
        <p className="muted tc">{text("invitations/ask-again", "Ask whoever sent it for a new one.")}</p>
        {isSignedIn && (
          <PrimaryButton extraClass="sign-in-button" onClick={() => transition(topic(":desk"))}>
            {text("invitations/to-desk", "Return to Desk")}
          </PrimaryButton>
        )}
      </>
    );
  }
  if (invitation.info["guest?"] && !isSignedIn) {
    return (
      <>
        <Spinner />
        <p className="muted tc">{text("invitations/opening", "Opening document...")}</p>
      </>
    );
  }
  return (
    <>
      <Heading invitation={invitation} />
      <Shared invitation={invitation} />
      {isSignedIn ? <Accept token={token} isCopy={invitation.info["copy?"]} /> : <SignInOrUp token={token} />}
    </>
  );
}

const Spinner = () => <SmallSpinner className="w2 h2 self-center" />;

const NAME_MARK = "\u0000";

function Heading({ invitation }: InvitationProps) {
  const { text } = useApp();
  const sentence = invitation.info?.["copy?"]
    ? text("invitations/to-copy", "%1 has invited you to copy this Script", [NAME_MARK])
    : invitation["project-id"]
      ? text("invitations/to-project", "%1 has invited you to collaborate on a project", [NAME_MARK])
      : text("invitations/to-document", "%1 has invited you to collaborate on a document", [NAME_MARK]);
  const [before, after] = sentence.split(NAME_MARK);
  return (
    <h1>
      {before}
      <strong className="semibold">{invitation.info?.inviter}</strong>
      {after}
    </h1>
  );
}

function Shared({ invitation }: InvitationProps) {
  const { text } = useApp();
  return (
    <div className="invitation-subject">
      <Icon icon={invitation["project-id"] ? ":desk/projects" : ":desk/scripts"} size={20} color=":muted" />
      <span>{displayTitle(invitation.info ?? {}, text)}</span>
    </div>
  );
}

function Accept({ token, isCopy }: { readonly token: string; readonly isCopy: boolean | undefined }) {
  const { text } = useApp();
  const isAccepting = usePending([":invitations/accept", token]);
  const account = useQuery(":current-account");
  return (
    <>
      {/* One that was mailed works once. */}
      <p className="muted tc">
        {text("invitations/as", "Signed in as %1", [account?.email ?? account?.name])}
      </p>
      <PrimaryButton
        extraClass="sign-in-button"
        loading={isAccepting}
        onClick={event(":invitations/accept", { token })}
      >
        {isCopy ? text("invitations/copy", "Copy Script") : text("invitations/accept", "Accept Invitation")}
      </PrimaryButton>
    </>
  );
}

const comingBack = (token: string) => ({
  event: event(":transition", { topic: topic(":collaborate", token) }),
});

function SignIn({ token }: { readonly token: string }) {
  return (
    <PrimaryButton
      extraClass="sign-in-button"
      onClick={event(":request-login-then-event", comingBack(token))}
    >
      {useApp().text("session/sign-in", "Sign in")}
    </PrimaryButton>
  );
}

function SignInOrUp({ token }: { readonly token: string }) {
  const { text } = useApp();
  return (
    <>
      <div className="invitation-ways">
        <SignIn token={token} />
        <SecondaryButton
          extraClass="sign-in-button"
          onClick={event(":request-signup-then-event", comingBack(token))}
        >
          {text("session/sign-up", "Sign up")}
        </SecondaryButton>
      </div>
      <Providers nextTopic={topic(":collaborate", token)} />
      <LegalNotice />
    </>
  );
}

accountScreen(":collaborate", InvitationScreen);
