/*
 * Gathers the people that a picker can offer, searches them and draws their rows. useCandidates
 * brings accounts, contacts and groups from separate queries into one shape, in which `entry` says
 * who it is, `searched` feeds matchingCandidates and the other fields are for CandidateView. An
 * answer that has not come yet adds no row, so the list grows as data arrives.
 */
import { isValidEmail } from "@client/core/views/email";
import type { Text } from "@client/core/views/translation";
import { useApp, useQuery } from "@client/core/views/view";
import { assistantAccountId } from "@model/product/assistant";
import { fuzzySearch } from "../lists/fuzzy";
import { useAnswers } from "../use-answers";
import { Avatar, type Member } from "./Avatar";

/** Somebody who was chosen: exactly one of these says who. */
export type PersonEntry = {
  readonly "account-id"?: string;
  readonly "contact-id"?: string;
  readonly "group-id"?: string;
  readonly email?: string;
};

/** What the pickers of people are given; the chosen ones are the caller's. */
export type PeopleProps = {
  readonly chosen: readonly PersonEntry[];
  readonly onAdd: (entry: PersonEntry) => void;
  readonly onRemove: (entry: PersonEntry) => void;
};

/** An account, a contact or a group, as the lists show it. */
export type Candidate = {
  readonly entry: PersonEntry;
  readonly name: string;
  readonly description?: string | undefined;
  readonly secondLine?: string | undefined;
  /**
   * May hold more than the row shows, such as a contact's phone number, and undefined where a
   * field is missing.
   */
  readonly searched: readonly (string | undefined)[];
  /** Only accounts have one of their own. */
  readonly face?: Member;
};

/**
 * Candidates get new entry objects on each render, so identity can't tell whether two entries mean
 * the same person, but equal strings can. The prefix keeps the kinds apart: id 7 gives account-7
 * or group-7. The first id that is set wins, and the email counts only without any.
 */
export function entryKey(entry: PersonEntry): string {
  if (entry["account-id"]) return `account-${entry["account-id"]}`;
  if (entry["contact-id"]) return `contact-${entry["contact-id"]}`;
  return entry["group-id"] ? `group-${entry["group-id"]}` : `email-${entry.email}`;
}

/**
 * An empty name counts as missing and gives way to the email. With neither, the result is an empty
 * string, not undefined.
 */
export const displayName = (
  person: { readonly name?: string; readonly email?: string } | undefined,
): string => person?.name || person?.email || "";

/**
 * Five members give the first two addresses and "+3 more"; two members get no such ending.
 */
function firstAddresses(text: Text, members: readonly { readonly email?: string }[]): string {
  const first = members.slice(0, 2).map(({ email }) => email);
  return (
    first.join(" ") +
    (members.length > 2 ? `, ${text("select/and-more", "+%1 more", [members.length - 2])}` : "")
  );
}

/** Those whom the writer has worked with, then the project's contacts and groups, as far as they have arrived. */
export function useCandidates(projectId: string | null | undefined): readonly Candidate[] {
  const { text } = useApp();
  const accountIds = useQuery(":current-account/contacts")?.["contact-ids"] ?? [];
  // Without a project the list is empty instead of the function returning early, because the hooks
  // below must run on each render.
  const projects = projectId ? [projectId] : [];
  const [contactIndex] = useAnswers(":contacts/index", projects);
  const [groupIndex] = useAnswers(":contact-groups/index", projects);
  // The set drops ids that are listed twice, and the assistant's account is kept out of the people
  // on offer.
  const accounts = useAnswers(
    ":account-info",
    [...new Set(accountIds)].filter((id) => id !== assistantAccountId),
  );
  // The second of two steps: the index answers with ids, and only then can the details behind them
  // be asked for. Until then the list of ids is empty.
  const contacts = useAnswers(":contacts/info", contactIndex?.["contact-ids"] ?? []);
  const groups = useAnswers(":contact-groups/info", groupIndex?.["group-ids"] ?? []);
  return [
    ...accounts.flatMap((account): Candidate[] => {
      if (!account?.id) return [];
      const name = displayName(account);
      return [
        {
          entry: { "account-id": account.id },
          name,
          // Two people may have one name.
          secondLine: account.name && account.email,
          searched: [name, account.email],
          face: { ...account, name },
        },
      ];
    }),
    ...contacts.flatMap((contact): Candidate[] => {
      // A contact without a valid address is left out, even when it has a name.
      if (!contact || !isValidEmail(contact.email)) return [];
      const { id, name, description, email } = contact;
      const searched = [name, email, description, contact["phone-number"]];
      return [
        { entry: { "contact-id": id }, name: displayName(contact), description, secondLine: email, searched },
      ];
    }),
    ...groups.flatMap((group): Candidate[] => {
      if (!group?.id) return [];
      const { id, name = "", members = [] } = group;
      // A group is found by its name only, not by the addresses in its second line.
      return [
        { entry: { "group-id": id }, name, secondLine: firstAddresses(text, members), searched: [name] },
      ];
    }),
  ];
}

/**
 * Blank text gives back the very list that came in, in its own order. Otherwise the order is that
 * of the search results.
 */
export const matchingCandidates = (text: string, candidates: readonly Candidate[]): readonly Candidate[] =>
  text.trim()
    ? fuzzySearch(text, candidates, ({ searched }) => searched).map(({ item }) => item)
    : candidates;

/** The face of somebody without an account. */
export const GrayAvatar = ({ name }: { readonly name: string }) => (
  <Avatar member={{ name, color: "ui-off" }} plainColor size={1.75} style={{ color: "var(--muted)" }} />
);

/**
 * Brings no element around its two parts, so the caller supplies the row. The face is hidden from
 * screen readers, as the name follows in words.
 */
export const CandidateView = ({ candidate }: { readonly candidate: Candidate }) => (
  <>
    <span className="flex" aria-hidden>
      {candidate.face ? <Avatar member={candidate.face} size={1.75} /> : <GrayAvatar name={candidate.name} />}
    </span>
    <span className="flex-g1">
      <span className="db truncate">
        {candidate.name}
        {candidate.description && <span className="muted"> ({candidate.description})</span>}
      </span>
      {candidate.secondLine && <span className="description truncate">{candidate.secondLine}</span>}
    </span>
  </>
);
