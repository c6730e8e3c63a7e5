import type { Text } from "@model/texts/texts";
import { accountByEmail } from "@service/accounts/accounts";
import { textFor } from "@service/accounts/language";
import type { Account } from "@service/accounts/records";
import { log } from "@service/log";
import type { Mail } from "@service/outside/mail";
import type { Service } from "@service/start";
import { hashToken } from "@service/storage/secrets";
import type { StoredReview } from "./records";

const titleOf = ({ info }: StoredReview, text: Text) => info.title?.trim() || text("untitled", "Untitled");
const nameOf = ({ name, email }: Account) => name ?? email;
const paragraphs = (...texts: readonly (string | undefined)[]) =>
  texts.filter((text) => text?.trim()).join("\n\n");

const reviewPath = (review: StoredReview) => `/drafts/${review["draft-id"]}/reviews/${review.id}`;

/** With a token it lets in somebody who has no account yet. */
export function requestMail(
  service: Service,
  review: StoredReview,
  { from, to, token }: { readonly from: Account; readonly to: string; readonly token?: string },
): Mail {
  const { url } = service;
  const text = textFor(accountByEmail(service, to) ?? from);
  const who = [nameOf(from), titleOf(review, text)];
  const subject = review["based-on"]
    ? text("mails/review-again", '%1 asks you to review "%2" again', who)
    : text("mails/review", '%1 asks you to review "%2"', who);
  const link = `${text("mails/review-link", "Open this link to read and comment:")}\n${url}${token ? `/reviews/${token}` : reviewPath(review)}`;
  return { to, replyTo: from.email, subject, text: paragraphs(`${subject}.`, review.context, link) };
}

export function conclusionMail(service: Service, review: StoredReview, from: Account, to: string): Mail {
  const text = textFor(accountByEmail(service, to));
  const subject = text("mails/reviewed", '%1 has reviewed "%2"', [nameOf(from), titleOf(review, text)]);
  const way = text("mails/reviewed-link", "Open this link to read the review:");
  const link = `${way}\n${service.url}${reviewPath(review)}`;
  // Who came by a link, or with another account than was asked, hasn't told the writer their address.
  const replyTo = review["address-hash"] === hashToken(from.email) ? from.email : undefined;
  return { to, replyTo, subject, text: paragraphs(`${subject}.`, review.conclusion, link) };
}

export async function wasSent({ mail }: Service, message: Mail): Promise<boolean> {
  try {
    await mail(message);
    return true;
  } catch (error) {
    log.error("The mail of a review could not be sent", error);
    return false;
  }
}
