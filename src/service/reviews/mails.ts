import type { Account } from "@service/accounts/records";
import { log } from "@service/log";
import type { Mail } from "@service/outside/mail";
import type { Service } from "@service/start";
import type { StoredReview } from "./records";

const titleOf = ({ info }: StoredReview) => `"${info.title?.trim() || "Untitled"}"`;
const nameOf = ({ name, email }: Account) => name ?? email;
const paragraphs = (...texts: readonly (string | undefined)[]) =>
  texts.filter((text) => text?.trim()).join("\n\n");

const reviewPath = (review: StoredReview) => `/drafts/${review["draft-id"]}/reviews/${review.id}`;

/** With a token it lets in somebody who has no account yet. */
export function requestMail(
  { url }: Service,
  review: StoredReview,
  { from, to, token }: { readonly from: Account; readonly to: string; readonly token?: string },
): Mail {
  const again = review["based-on"] ? " again" : "";
  const subject = `${nameOf(from)} asks you to review ${titleOf(review)}${again}`;
  const link = `Open this link to read and comment:\n${url}${token ? `/reviews/${token}` : reviewPath(review)}`;
  return { to, replyTo: from.email, subject, text: paragraphs(`${subject}.`, review.context, link) };
}

export function conclusionMail({ url }: Service, review: StoredReview, from: Account, to: string): Mail {
  const subject = `${nameOf(from)} has reviewed ${titleOf(review)}`;
  const link = `Open this link to read the review:\n${url}${reviewPath(review)}`;
  return { to, subject, text: paragraphs(`${subject}.`, review.conclusion, link) };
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
