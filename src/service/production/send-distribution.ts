import { dict, ValueSet } from "@model/data";
import { reportKindLabel, reportTitle } from "@model/schedule/reports";
import { emailOf, mayWriteTo } from "@service/accounts/accounts";
import { writeAuditLog } from "@service/audit-log/write";
import { addresseesOf } from "@service/contacts/addressees";
import { log } from "@service/log";
import type { Mail } from "@service/outside/mail";
import { hourlyLimit } from "@service/requests/limits";
import { type SignedIn, serveAction, serveSubject } from "@service/requests/registry";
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
import type { StoredDistribution } from "./distribution-records";
import { listEntries, wholeScript } from "./distributions";

const MAILS_AN_HOUR = 500;
const mayMail = hourlyLimit(MAILS_AN_HOUR);

/** Groups count with the members that they have now. */
function addressesOf(request: SignedIn, recipient: Fields): readonly string[] {
  const accountId = optionalId(recipient, "account-id");
  if (accountId) return [coWriters(request).find(({ id }) => id === accountId)?.email ?? ""];
  if (!recipient["contact-id"] && !recipient["group-id"]) return [optionalText(recipient, "email", 300)];
  return (addresseesOf(request, request.account.id, recipient) ?? []).map(({ email }) => email);
}

function distinctAddresses(request: SignedIn, { recipients }: Fields): readonly string[] {
  const given = Array.isArray(recipients) || recipients instanceof ValueSet ? [...recipients] : [];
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
  return [...new Set(addresses)];
}

function filesOf({ info }: StoredDistribution): readonly (readonly [id: string, label: string])[] {
  const label = info.kind ? reportKindLabel(info.kind) : "Script";
  const { "export-id": id, diffed } = info.preview;
  return diffed
    ? [
        [id, label],
        [diffed, `${label} with Changes`],
      ]
    : [[id, label]];
}

/** Stores a link to each file for this address, and writes the mail that holds them. */
function mailWithLinks(
  request: SignedIn,
  script: Script,
  distribution: StoredDistribution,
  email: string,
): Mail {
  const { id: distroId, description, changelog, info } = distribution;
  const links = filesOf(distribution).map(([fileId, label]) => {
    const token = randomToken(24);
    const id = hashToken(token);
    request.store.put(":distro-links", id, {
      id,
      email,
      "script-id": script.id,
      "distro-id": distroId,
      "file-id": fileId,
    });
    return `${label}:\n${request.url}/distro/${token}`;
  });
  const headline = description?.split("\n")[0]?.trim().slice(0, 200);
  const ofScript = [script.title || "Untitled", headline].filter(Boolean).join(" - ");
  const parts = [
    description?.trim(),
    changelog?.trim(),
    ...links,
    `Sent by ${request.account.name} (${request.account.email}). These links are for you alone.`,
  ];
  return {
    to: email,
    replyTo: request.account.email,
    subject: info.subject || (info.kind ? reportTitle(script.title, info.kind, info.date) : ofScript),
    text: parts.filter(Boolean).join("\n\n"),
  };
}

/** The addresses whose mail didn't go. They keep no links, and so don't count as recipients. */
async function deliver(
  request: SignedIn,
  distroId: string,
  mails: readonly Mail[],
): Promise<readonly string[]> {
  const failed: string[] = [];
  for (const mail of mails) {
    await request.mail(mail).catch((error: unknown) => {
      log.error("A distribution could not be mailed", error);
      failed.push(mail.to);
    });
  }
  for (const link of request.store.find(":distro-links", "distro-id", distroId))
    if (failed.includes(link.email)) request.store.remove(":distro-links", link.id);
  return failed;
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

serveAction(":production.distro/send", async (request, params, { distribution: unsent, script }) => {
  const { store, account } = request;
  const fields = fieldsOf(params);
  const answer = (failed: readonly string[]) => ({
    updates: dict(listEntries(request, script.id)),
    then: { failed },
  });
  if (isGuest(account)) throw refused("Please sign up to send a distribution.");
  if (unsent["sent-at"]) return answer([]);
  const addresses = distinctAddresses(request, fields);
  const sent: StoredDistribution = {
    ...unsent,
    "sent-at": new Date(),
    "sender-id": account.id,
    description: optionalText(fields, "description", 20_000),
    changelog: optionalText(fields, "changelog", 100_000),
    info: { ...unsent.info, subject: optionalText(fields, "subject", 300).trim() },
  };
  if (!addresses.every((email) => mayMail(account.id) && mayWriteTo(account, email)))
    throw refused("You have sent many mails this hour. Please try again later.");
  // Marked as sent before the first mail goes, so that a second call sends nothing.
  const mails = store.transaction(() => {
    store.put(":distros", sent.id, sent);
    return addresses.map((email) => mailWithLinks(request, script, sent, email));
  });
  const failed = await deliver(request, sent.id, mails);
  if (failed.length === mails.length) {
    store.put(":distros", unsent.id, unsent);
    throw refused(`No mail could be sent to ${failed.join(", ")}.`);
  }
  writeAuditLog(request, {
    action: "export",
    "account-id": account.id,
    "script-id": script.id,
    description: `Distributed to ${mails.length - failed.length} recipient(s)`,
  });
  return answer(failed);
});
