import { dict } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import { hidesOutline, hidesScript } from "@model/merge/shown-part";
import { LONGEST_REVIEW_NAME, LONGEST_REVIEW_TEXT } from "@model/reviews/review";
import { accountByEmail, emailOf } from "@service/accounts/accounts";
import type { Draft, Snapshot } from "@service/drafts/records";
import { takeSnapshot } from "@service/drafts/snapshots";
import { type SignedIn, serveAction, takesLong } from "@service/requests/registry";
import type { Fields } from "@service/requests/request-checks";
import { fieldsOf, notFound, optionalId, optionalText, refused } from "@service/requests/request-checks";
import type { Script } from "@service/scripts/records";
import { scriptEntries } from "@service/scripts/views";
import { mayInvite } from "@service/sharing/invitations";
import { newId } from "@service/storage/ids";
import { hashToken, randomToken } from "@service/storage/secrets";
import { isInForce, reviewFor } from "./access";
import { requestMail, wasSent } from "./mails";
import type { StoredReview } from "./records";

export function limitedText(fields: Fields, name: string, most: number): string {
  const text = optionalText(fields, name, Number.POSITIVE_INFINITY);
  if (text.length > most)
    throw refused(`The ${name} can have ${most.toLocaleString("en-US")} letters at most.`);
  return text;
}

/** The one that the writer is looking at, or else the draft as it is now. */
function reviewedSnapshot(request: SignedIn, draft: Draft, fields: Fields): Snapshot {
  const id = optionalId(fields, "snapshot-id");
  if (id === undefined) return takeSnapshot(request, draft, { accountId: request.account.id });
  const snapshot = request.store.get(":snapshots", id);
  if (snapshot?.["draft-id"] !== draft.id) throw notFound();
  return snapshot;
}

function chosenIds({ documents }: SignedIn, snapshot: Snapshot, fields: Fields): readonly ParagraphId[] {
  const given = fields["paragraph-ids"];
  const wanted = new Set<unknown>(Array.isArray(given) ? given : []);
  const order = documents.at(snapshot["draft-id"], snapshot["change-id"])?.["paragraph-order"] ?? [];
  const ids = order.filter((id) => wanted.has(id));
  if (ids.length === 0) throw refused("Selection is currently empty");
  return ids;
}

/** How the request reaches its reviewer, and what the review keeps of that. */
type Delivery = {
  readonly stored: Partial<StoredReview>;
  readonly mail?: { readonly to: string; readonly token?: string };
};

function toEarlierReviewer({ store }: SignedIn, earlier: StoredReview): Delivery {
  const reviewer = store.get(":accounts", earlier["reviewer-id"]);
  if (!reviewer?.["confirmed-at"] || reviewer["deleted-at"] || !isInForce(store, earlier))
    throw refused("This review has no reviewer who could be asked again.");
  const stored = {
    "reviewer-id": reviewer.id,
    "based-on": earlier.id,
    "re-review?": true,
    "address-hash": earlier["address-hash"],
  };
  return { stored, mail: { to: reviewer.email } };
}

function deliveryOf(request: SignedIn, fields: Fields): Delivery {
  const token = randomToken(18);
  if (fields["delivery"] !== ":email") return { stored: { token } };
  const to = emailOf(optionalText(fields, "email"));
  if (!to) throw refused("Invalid email address");
  const reviewer = accountByEmail(request, to);
  const address = { "address-hash": hashToken(to) };
  return reviewer?.["confirmed-at"]
    ? { stored: { ...address, "reviewer-id": reviewer.id }, mail: { to } }
    : { stored: { ...address, "token-hash": hashToken(token) }, mail: { to, token } };
}

function infoOf(
  script: Script,
  fields: Fields,
  earlier: StoredReview | undefined,
  mail: Delivery["mail"],
): StoredReview["info"] {
  // Nobody has an account for this address yet, so it has to tell the request from others.
  const address = mail?.token ? mail.to : "";
  const { title, subtitle, "written-by": author, genre, logline } = script;
  return {
    name: earlier ? earlier.info.name : limitedText(fields, "name", LONGEST_REVIEW_NAME).trim() || address,
    "watermark?": earlier ? earlier.info["watermark?"] : fields["watermark?"] === true,
    title,
    subtitle,
    "written-by": author,
    genre,
    logline,
  };
}

takesLong(":reviews/create");
serveAction(":reviews/create", async (request, params, { draft, script }) => {
  const { store, account } = request;
  const fields = fieldsOf(params);
  if (!account["confirmed-at"]) throw refused("Please confirm your email address first.");
  const parts = draft.info["excerpt-config"];
  if (fields["outline"] === true ? hidesOutline(parts) : hidesScript(parts))
    throw refused("This copy hides what you want to have reviewed.");
  const earlierId = optionalId(fields, "based-on");
  // It may have been of a copy that is merged by now.
  const earlier = earlierId ? reviewFor(store, account.id, earlierId) : undefined;
  if (earlier && earlier["script-id"] !== script.id) throw notFound();
  const { stored, mail } = earlier ? toEarlierReviewer(request, earlier) : deliveryOf(request, fields);
  const review = store.transaction(() => {
    const snapshot = reviewedSnapshot(request, draft, fields);
    const outline = fields["outline"] === true;
    const isWhole = outline || fields["full?"] === true;
    const made: StoredReview = {
      ...stored,
      id: newId(),
      "draft-id": draft.id,
      "script-id": script.id,
      "snapshot-id": snapshot.id,
      "change-id": snapshot["change-id"],
      "requested-by": account.id,
      "inserted-at": new Date(),
      outline,
      "paragraph-ids": isWhole ? undefined : chosenIds(request, snapshot, fields),
      context: limitedText(fields, "context", LONGEST_REVIEW_TEXT),
      info: infoOf(script, fields, earlier, mail),
      // Safe: a script's info is checked as it is changed.
      page: script.info["page"] as StoredReview["page"],
    };
    if (mail && !mayInvite(account, mail.to))
      throw refused("You have sent very many invitations. Please try again in an hour.");
    return store.put(":reviews", made.id, made);
  });
  const isMailed =
    !mail || (await wasSent(request, requestMail(request, review, { ...mail, from: account })));
  // Its token was in that mail alone, so nobody could ever open it.
  if (!isMailed && !review["reviewer-id"]) {
    store.remove(":reviews", review.id);
    throw refused("The email could not be sent. Try again, or share a link.");
  }
  return {
    updates: dict(scriptEntries(request, account.id, store.get(":scripts", script.id) ?? script)),
    then: { "review-id": review.id, "not-mailed?": !isMailed },
  };
});
