/*
 * Connects MultiPicker to people: it offers candidates as rows, turns typed text into address
 * entries and shows the chosen ones as chips. The caller owns the chosen set, while the typed text
 * and the order of adding live here. Text that can't be added is kept in the field and also stored
 * in the interface state, under one setting when it was rejected on a pick and another when the
 * field was left. Typing on or unmounting resets both settings.
 */
import { event } from "@client/core/loop/events";
import { isValidEmail, listedAddresses } from "@client/core/views/email";
import { useApp, useQuery } from "@client/core/views/view";
import { type ReactNode, useEffect, useState } from "react";
import {
  CandidateView,
  displayName,
  entryKey,
  GrayAvatar,
  matchingCandidates,
  type PeopleProps,
  type PersonEntry,
  useCandidates,
} from "../displays/people";
import { useAnswers } from "../use-answers";
import { leftAddress, peopleFieldId, rejectedAddress } from "./left-address";
import { type Chip, MultiPicker, type PickerOptions } from "./MultiPicker";

type ContactSelectProps = PeopleProps &
  PickerOptions & {
    /** Its contacts and groups are offered too. */
    readonly projectId?: string | null | undefined;
    /** Accounts that aren't offered. */
    readonly invited?: Iterable<string> | undefined;
    /**
     * Gets the text as typed, not trimmed. Nothing returned means the default label.
     */
    readonly inviteLabel?: ((typed: string) => ReactNode) | undefined;
  };

/**
 * Collects people: known ones from a list, anybody else by their address. What is sent to them goes through
 * `:contacts/when-named`.
 */
export function ContactSelect(props: ContactSelectProps) {
  // `onRemove` is taken out so that it doesn't go on to MultiPicker with the other options;
  // `useChips` reads it from `props`.
  const { chosen, invited = [], inviteLabel, onRemove: _, projectId, ...options } = props;
  const { dispatch, text } = useApp();
  const [typed, setTyped] = useState("");
  /** A larger set has no order, and Backspace takes the last. */
  const [order] = useState<string[]>([]);
  const onAdd = (entry: PersonEntry) => {
    // The array is changed in place and causes no render; the new `chosen` does. Chips are sorted
    // by the last position of their key, so somebody removed and added again comes last. Keys that
    // aren't in it get -1 and stand first: with chosen a, b, c and order c, a the chips are b, c,
    // a.
    order.push(entryKey(entry));
    props.onAdd(entry);
  };
  const rejected = useQuery(":ui/setting-value", rejectedAddress);
  const left = useQuery(":ui/setting-value", leftAddress);
  const address = typed.trim();
  // The error shows just while the field holds exactly the rejected text, so the comparison uses
  // `typed` and not the trimmed `address`.
  const isRejected = address !== "" && rejected === typed;
  // Invited accounts are made into entries, so that one set of keys hides both them and the chosen
  // people from the rows.
  const taken = new Set([...chosen, ...Array.from(invited, (id) => ({ "account-id": id }))].map(entryKey));
  const candidates = useCandidates(projectId).filter(({ entry }) => !taken.has(entryKey(entry)));

  // The work is all in the cleanup: otherwise the stored texts would outlast the field.
  useEffect(
    () => () => dispatch(event(":ui/reset-values", { settings: [leftAddress, rejectedAddress] })),
    [dispatch],
  );
  const addresses = listedAddresses(typed);
  const unfit = addresses.filter((each) => !isValidEmail(each)).join(", ");
  const hasAddress = addresses.some(isValidEmail);
  /** What is no address stays in the field. */
  const addAddresses = () => {
    // Nothing is changed when no piece is an address; the caller of this decides how to store the
    // text.
    if (!hasAddress) return false;
    // Compared in lower case, and extended in the loop, so an address that is already chosen or
    // typed twice in different case is added once.
    const known = new Set(chosen.map(({ email }) => email?.toLowerCase()));
    for (const email of addresses.filter(isValidEmail)) {
      if (!known.has(email.toLowerCase())) onAdd({ email });
      known.add(email.toLowerCase());
    }
    // With one good address and "bob" typed, the address becomes a chip, "bob" stays, and false
    // keeps MultiPicker from clearing the field. True also comes back when all the addresses were
    // already chosen, so the field is cleared then too.
    if (unfit) setTyped(unfit);
    return unfit === "";
  };
  const invitation = (
    <>
      <span className="flex" aria-hidden>
        <GrayAvatar name={address} />
      </span>
      <span className={isRejected ? "flex-g1 error-ink" : "flex-g1"}>
        <span className="db truncate">
          {inviteLabel?.(typed) ?? text("select/invite", "Invite %1", [typed])}
        </span>
        {isRejected && (
          <span role="alert" className="description error-ink">
            {text("select/invalid-email", "Invalid email address")}
          </span>
        )}
      </span>
    </>
  );
  return (
    <MultiPicker
      {...options}
      aria-invalid={isRejected || options["aria-invalid"]}
      inputId={peopleFieldId}
      openFlag=":contact-select/open?"
      icon=":ui/users"
      placeholder={text("select/enter-names-emails", "Enter names or emails...")}
      chips={useChips(props).toSorted((a, b) => order.lastIndexOf(a.key) - order.lastIndexOf(b.key))}
      text={typed}
      onText={(next) => {
        // The field changes first; the stored texts no longer match it and are dropped together.
        setTyped(next);
        if (rejected || left)
          dispatch(event(":ui/reset-values", { settings: [leftAddress, rejectedAddress] }));
      }}
      typedRow={{
        key: "invitation",
        content: invitation,
        isUnfit: !hasAddress,
        onPick() {
          if (addAddresses()) return true;
          // `typed` in this closure is still the text before `setTyped`, so the remainder is
          // stored as `unfit`. It then equals the new field text, and the error appears.
          dispatch(event(":ui/set-value", { setting: rejectedAddress, value: hasAddress ? unfit : typed }));
          return false;
        },
      }}
      rows={matchingCandidates(typed, candidates).map((candidate) => ({
        key: entryKey(candidate.entry),
        content: <CandidateView candidate={candidate} />,
        // MultiPicker keeps the text just on false, so undefined lets it clear the field.
        onPick: () => void onAdd(candidate.entry),
      }))}
      offersAtOnce={chosen.length === 0}
      onLeave={() => {
        if (addAddresses()) return true;
        // Blank text leaves nothing behind. The other setting is used here, so leaving the field
        // raises no alert by itself.
        if (address)
          dispatch(event(":ui/set-value", { setting: leftAddress, value: hasAddress ? unfit : typed }));
        return false;
      }}
    />
  );
}

/**
 * Looks up the names for all chosen entries and makes a chip of each, checking for an account
 * first, then a group, then a contact or bare address.
 */
function useChips({ chosen, onRemove }: PeopleProps): readonly Chip[] {
  const { text } = useApp();
  // Entries without the given id drop out, so each query asks for its own kind alone.
  const ids = (key: "account-id" | "contact-id" | "group-id") => chosen.flatMap((entry) => entry[key] ?? []);
  const accounts = useAnswers(":account-info", ids("account-id"));
  const contacts = useAnswers(":contacts/info", ids("contact-id"));
  const groups = useAnswers(":contact-groups/info", ids("group-id"));
  const problem = { label: text("input/invalid-email", "Invalid email. Click to edit."), noDelay: true };

  return chosen.map((entry) => {
    const chip = { key: entryKey(entry), onRemove: () => onRemove(entry) };
    if (entry["account-id"]) {
      return { ...chip, label: displayName(accounts.find((account) => account?.id === entry["account-id"])) };
    }
    if (entry["group-id"]) {
      const group = groups.find((each) => each?.id === entry["group-id"]);
      // Counts 0 until the group's answer is there, so the label first reads "(0 people)" and
      // later, say, "Team (3 people)".
      const count = group?.members?.length ?? 0;
      const size =
        count === 1 ? text("select/person", "1 person") : text("select/people", "%1 people", [count]);
      return { ...chip, label: `${group?.name ?? ""} (${size})` };
    }
    const contact = entry["contact-id"]
      ? contacts.find((each) => each?.id === entry["contact-id"])
      : undefined;
    const label = displayName(contact ?? entry) + (contact?.description ? ` (${contact.description})` : "");
    // One valid address is enough, either the entry's own or that of its contact.
    const isValid = isValidEmail(entry.email) || isValidEmail(contact?.email);
    // MultiPicker puts `textToCorrect` back into the field when the red chip's button removes it.
    return isValid ? { ...chip, label } : { ...chip, label, problem, textToCorrect: entry.email };
  });
}
