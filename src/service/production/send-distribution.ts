/*
 * Mails a distribution to its recipients as personal links, and lets its sender send it again to
 * those it hasn't reached. The action turns the recipients into distinct addresses, stores the
 * distribution as sent with a waiting link per address and file, and then mails one address after
 * another, with fresh tokens for each. The `waiting?` flag of the links records what is left to
 * do: it is cleared when a mail has gone, and an address whose links all wait is reported as
 * failed. `beingSent` keeps a second send of the same distribution out while one runs.
 */
import { dict, equal, ValueSet } from "@model/data";
import { groupBy } from "@model/production/group-by";
import { kindText, reportTitle } from "@model/schedule/reports";
import type { Text } from "@model/texts/texts";
import { accountByEmail, emailOf, mayWriteTo } from "@service/accounts/accounts";
import { textFor } from "@service/accounts/language";
import { writeAuditLog } from "@service/audit-log/write";
import { addresseesOf } from "@service/contacts/addressees";
import { log } from "@service/log";
import type { Mail } from "@service/outside/mail";
import { hourlyLimit } from "@service/requests/limits";
import { onStop, type SignedIn, serveAction, serveSubject } from "@service/requests/registry";
import {
  type Fields,
  fieldsOf,
  notFound,
  optionalId,
  optionalText,
  refused,
  requiredId,
} from "@service/requests/request-checks";
import type { Script } from "@service/scripts/records";
import { coWriters } from "@service/sharing/invitations";
import { isGuest } from "@service/sharing/records";
import { hashToken, randomToken } from "@service/storage/secrets";
import type { Store } from "@service/storage/store";
import { beingSent, type StoredDistribution } from "./distribution-records";
import { listEntries, wholeScript } from "./distributions";

const MAILS_AN_HOUR = 500;
const mayMail = hourlyLimit(MAILS_AN_HOUR);

/** Groups count with the members that they have now. */
function addressesOf(request: SignedIn, recipient: Fields): readonly string[] {
  const accountId = optionalId(recipient, "account-id");
  // An unknown account gives an empty address rather than none, so that `distinctAddresses`
  // refuses the send instead of quietly leaving that person out.
  if (accountId) return [coWriters(request).find(({ id }) => id === accountId)?.email ?? ""];
  if (!recipient["contact-id"] && !recipient["group-id"]) return [optionalText(recipient, "email", 300)];
  return (addresseesOf(request, request.account.id, recipient) ?? []).map(({ email }) => email);
}

function distinctAddresses(request: SignedIn, { recipients }: Fields): readonly string[] {
  const given = Array.isArray(recipients) || recipients instanceof ValueSet ? [...recipients] : [];
  // Counts the entries as given, a group as one; the hourly limit is asked later, for each
  // address.
  if (given.length > MAILS_AN_HOUR)
    throw refused(`Please send to at most ${MAILS_AN_HOUR} people at a time.`);
  const addresses = given
    .flatMap((recipient) => addressesOf(request, fieldsOf(recipient)))
    .map((typed) => {
      const address = emailOf(typed);
      if (!address)
        throw refused(
          typed ? `"${typed}" is not a valid email address.` : "One of the recipients has no email address.",
        );
      return address;
    });
  if (addresses.length === 0) throw refused("None of the recipients has an email address.");
  // Somebody picked directly and also through a group gets one mail.
  return [...new Set(addresses)];
}

function filesOf(
  { info }: StoredDistribution,
  text: Text,
): readonly (readonly [id: string, label: string])[] {
  const label = kindText(text, info.kind);
  const { "export-id": id, diffed } = info.preview;
  // With `diffed` each address gets two links, so three recipients make six.
  return diffed
    ? [
        [id, label],
        [diffed, text("production/schedule-kind-with-changes", "%1 with Changes", [label])],
      ]
    : [[id, label]];
}

/** Whose mail hasn't gone. Who has fetched one of its files has got it, whatever the mail program said. */
const waitingFor = ({ store }: SignedIn, distroId: string): readonly string[] =>
  [...groupBy(store.find(":distro-links", "distro-id", distroId), ({ email }) => email)].flatMap(
    ([email, own]) => (own.every((link) => link["waiting?"]) ? [email] : []),
  );

/** Of somebody without an account only the sender's language is known. */
const readersText = (request: SignedIn, email: string): Text =>
  textFor(accountByEmail(request, email) ?? request.account);

/** One to each file for this address, and their tokens. Of those that it had waited with only hashes are known. */
function newLinks(request: SignedIn, distribution: StoredDistribution, email: string) {
  const { store } = request;
  const { id: distroId, "script-id": scriptId } = distribution;
  // Old links go and new ones come together. `waitingFor` knows the addresses only from the links,
  // so one left without any would be forgotten.
  return store.transaction(() => {
    for (const link of store.find(":distro-links", "distro-id", distroId))
      if (link.email === email && link["waiting?"]) store.remove(":distro-links", link.id);
    return filesOf(distribution, readersText(request, email)).map(([fileId, label]) => {
      const token = randomToken(24);
      // The hash is the link's id and all that is stored; the token itself is only returned, to be
      // put into the mail.
      const id = hashToken(token);
      const link = { id, email, "script-id": scriptId, "distro-id": distroId, "file-id": fileId };
      store.put(":distro-links", id, { ...link, "waiting?": true });
      return { id, label, token };
    });
  });
}

type NewLinks = ReturnType<typeof newLinks>;

function mailOf(
  request: SignedIn,
  script: Script,
  { description, changelog, info }: StoredDistribution,
  email: string,
  links: NewLinks,
): Mail {
  const headline = description?.split("\n")[0]?.trim().slice(0, 200);
  // The subject when none was typed and this isn't a schedule report. Title "Dawn" and description
  // "Blue pages\nPlease read" give "Dawn - Blue pages"; without a description it is "Dawn".
  const ofScript = [script.title || "Untitled", headline].filter(Boolean).join(" - ");
  const parts = [
    description?.trim(),
    changelog?.trim(),
    ...links.map(({ label, token }) => `${label}:\n${request.url}/distro/${token}`),
    readersText(request, email)("mails/distributed", "Sent by %1 (%2). These links are for you alone.", [
      request.account.name ?? request.account.email,
      request.account.email,
    ]),
  ];
  return {
    to: email,
    replyTo: request.account.email,
    subject: info.subject || (info.kind ? reportTitle(script.title, info.kind, info.date) : ofScript),
    text: parts.filter(Boolean).join("\n\n"),
  };
}

/**
 * Held weakly, so that a stopped store can still be collected.
 */
const stopped = new WeakSet<Store>();

// The flag is set before the wait, so that each running delivery ends after the mail it is busy
// with. One that fails doesn't cut short the wait for the others.
onStop(async ({ store }) => {
  stopped.add(store);
  await Promise.allSettled(beingSent.values());
});

/** Mails it to all who wait for it, until the service stops. Whose mail fails goes on waiting. */
async function deliver(request: SignedIn, script: Script, distribution: StoredDistribution): Promise<void> {
  const { store } = request;
  // The list is read once, so an address that fails isn't tried again in the same run.
  for (const email of waitingFor(request, distribution.id)) {
    if (stopped.has(store)) return;
    const links = newLinks(request, distribution, email);
    try {
      await request.mail(mailOf(request, script, distribution, email, links));
    } catch (error) {
      log.error("A distribution could not be mailed", error);
      continue;
    }
    // Other requests may run while a mail is under way, so each link is read afresh and a removed
    // one isn't put back.
    for (const { id } of links) {
      const link = store.get(":distro-links", id);
      if (link) store.put(":distro-links", id, { ...link, "waiting?": false });
    }
  }
}

declare module "@service/requests/registry" {
  interface Subjects {
    ":distribution": { readonly distribution: StoredDistribution; readonly script: Script };
  }
}

serveSubject(":distribution", (request, fields) => {
  const distribution = request.store.get(":distros", requiredId(fields, "distro-id"));
  if (!distribution) throw notFound();
  return { distribution, ...wholeScript(request, distribution["script-id"]) };
});

/**
 * Serves both to store a first send and to compare a repeated one with it, so that trimming and
 * limits are the same on both sides.
 */
const writtenIn = (fields: Fields) => ({
  description: optionalText(fields, "description", 20_000),
  changelog: optionalText(fields, "changelog", 100_000),
  subject: optionalText(fields, "subject", 300).trim(),
});

/** To whom it goes on when it was sent already: another window or person may still have its form open. */
function missedOf(request: SignedIn, fields: Fields, sent: StoredDistribution): readonly string[] {
  const { description, changelog, info } = sent;
  if (sent["sender-id"] !== request.account.id) {
    const sender = request.store.get(":accounts", sent["sender-id"])?.name || "Somebody else";
    throw refused(
      `${sender} has sent this already. What you have written is kept for the next distribution.`,
    );
  }
  const known = request.store.find(":distro-links", "distro-id", sent.id).map(({ email }) => email);
  // A request without recipients is a plain retry. One with recipients has to repeat the stored
  // texts and name nobody new: after a send to A, B and C, a form with A and B passes and one with
  // D is refused. The answer is everybody who still waits, not just those named.
  const isTheSame =
    !fields["recipients"] ||
    (equal(writtenIn(fields), { description, changelog, subject: info.subject }) &&
      distinctAddresses(request, fields).every((email) => known.includes(email)));
  if (!isTheSame)
    throw refused("You have sent this already. What you have written is kept for the next distribution.");
  return waitingFor(request, sent.id);
}

serveAction(":production.distro/send", async (request, params, { distribution, script }) => {
  const { store, account } = request;
  const fields = fieldsOf(params);
  const { id, info, "sent-at": sentAt } = distribution;
  if (isGuest(account)) throw refused("Please sign up to send a distribution.");
  const pages = optionalText(fields, "export-id", 100);
  // The sender's form names the pages it showed, so that newer ones don't go out unseen.
  if (pages && pages !== info.preview["export-id"])
    throw refused("Newer pages have taken the place of these. Please look at them before you send them.");
  const addresses = sentAt ? missedOf(request, fields, distribution) : distinctAddresses(request, fields);
  // Nothing is awaited between this check and `beingSent.set`, so two requests can't both get past
  // it. An `await` in between would break that.
  if (beingSent.has(id)) throw refused("This distribution is being sent right now.");
  const answer = (failed: readonly string[]) => ({
    updates: dict(listEntries(request, script.id)),
    then: { failed },
  });
  // Only a repeated send can get here with no address: everybody has been reached, and there is
  // nothing to mail.
  if (addresses.length === 0) return answer([]);
  // Asked for all addresses before anything is stored or mailed, so a refusal leaves the
  // distribution as it was.
  if (!addresses.every((email) => mayMail(account.id) && mayWriteTo(account, email)))
    throw refused("You have sent many mails this hour. Please try again later.");
  const { subject, ...written } = writtenIn(fields);
  // A repeated send keeps the first date, sender and texts.
  const sent: StoredDistribution = sentAt
    ? distribution
    : {
        ...distribution,
        "sent-at": new Date(),
        "sender-id": account.id,
        ...written,
        info: { ...info, subject },
      };
  // Before the first mail goes, so that nobody is forgotten, whatever happens to it.
  if (!sentAt)
    store.transaction(() => {
      // The tokens of these links are dropped, since `deliver` makes new ones for each mail. The
      // links are stored now to hold the list of addresses.
      store.put(":distros", id, sent);
      for (const email of addresses) newLinks(request, sent, email);
    });
  // `deliver` runs at once up to its first mail, but the callback of `finally` runs later even if
  // there was nothing to mail, so the delete can't come before the set.
  const sending = deliver(request, script, sent).finally(() => beingSent.delete(id));
  beingSent.set(id, sending);
  await sending;
  const failed = waitingFor(request, id);
  // A first send that reached nobody is undone: the unsent record returns and the links go, so
  // that the form can be corrected and sent again. With two of three failed it stays sent, and the
  // answer names the two. A stop isn't taken for a failure; those left go on waiting.
  if (!sentAt && failed.length === addresses.length && !stopped.has(store)) {
    store.transaction(() => {
      store.put(":distros", id, distribution);
      for (const link of store.find(":distro-links", "distro-id", id)) store.remove(":distro-links", link.id);
    });
    throw refused(`No mail could be sent to ${failed.join(", ")}.`);
  }
  // On a repeated send `addresses` holds only those who still waited, so people reached earlier
  // aren't counted again.
  writeAuditLog(request, {
    action: "export",
    "account-id": account.id,
    "script-id": script.id,
    description: `Distributed to ${addresses.length - failed.length} recipient(s)`,
  });
  return answer(failed);
});
