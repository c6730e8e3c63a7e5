import { appName } from "@model/product/build";
import { accountByEmail } from "@service/accounts/accounts";
import { textFor } from "@service/accounts/language";
import { log } from "@service/log";
import type { Mail } from "@service/outside/mail";
import type { SignedIn } from "@service/requests/registry";
import { mayInviteToTeam } from "@service/sharing/invitations";

function invitationMail(request: SignedIn, groupName: string, to: string): Mail {
  const { account, url } = request;
  const invited = accountByEmail(request, to);
  const text = textFor(invited ?? account);
  const subject = text("mails/added-to-team", '%1 has added you to "%2" on %3', [
    account.name ?? account.email,
    groupName,
    appName,
  ]);
  const way = invited?.["confirmed-at"]
    ? `${text("mails/sign-in", "Sign in with this address:")}\n${url}/login`
    : `${text("mails/sign-up", "Create your account with this address:")}\n${url}/signup?email=${encodeURIComponent(to)}`;
  return { to, replyTo: account.email, subject, text: `${subject}.\n\n${way}` };
}

/** Gives the addresses that got no mail: the hour's limit was reached, or sending failed. */
export async function mailInvitations(
  request: SignedIn,
  groupName: string,
  emails: readonly string[],
): Promise<string[]> {
  const notMailed: string[] = [];
  for (const email of emails) {
    try {
      if (mayInviteToTeam(request.account, email))
        await request.mail(invitationMail(request, groupName, email));
      else notMailed.push(email);
    } catch (error) {
      log.error("An invitation to a team could not be mailed", error);
      notMailed.push(email);
    }
  }
  return notMailed;
}
