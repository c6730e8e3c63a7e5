/*
 * Lays faces in a row, each pulled over its neighbour by a negative margin. Both exported stacks
 * turn what they get into the same list of people, with or without a colour, and `Stack` filters,
 * reverses and cuts it and adds a bubble with a number where not all fit. `StackAvatar` then
 * fetches each account and hands it to `Avatar`, which finds a colour if none was given.
 */
import { useQuery } from "@client/core/views/view";
import type { ReactNode } from "react";
import { type Color, classes } from "../styles/colors";
import { Avatar, type AvatarOptions, sizeClasses } from "./Avatar";

type StackOptions = AvatarOptions & {
  /**
   * Limits the faces; the bubble with the number comes on top of them.
   */
  readonly maxShown?: number | undefined;
  /** In rem. */
  readonly overlap?: number | undefined;
  /** Where not all fit, the row starts with how many there are. */
  readonly showCount?: boolean | undefined;
  readonly excludeSelf?: boolean | undefined;
  /** An entry is as large as its face. */
  readonly unsetSize?: boolean | undefined;
};

/**
 * The key is apart from the account, because an account may come twice in a list.
 */
type Person = { readonly key: string; readonly accountId: string; readonly color?: Color | undefined };

/** The faces of these accounts, overlapping. */
export const AvatarStack = ({
  accountIds,
  ...options
}: StackOptions & { readonly accountIds: readonly string[] }) => (
  <Stack {...options} people={accountIds.map((id, index) => ({ key: `${id}-${index}`, accountId: id }))} />
);

type MemberRecord = {
  readonly id: string;
  readonly "account-id": string;
  readonly info?: { readonly color?: Color | undefined } | null | undefined;
};

/** The same for those who share something, each in the colour of their record. */
export const MemberAvatarStack = ({
  members,
  ...options
}: StackOptions & { readonly members: readonly MemberRecord[] }) => (
  <Stack
    {...options}
    people={members.map((member) => ({
      key: `collab-${member.id}`,
      accountId: member["account-id"],
      color: member.info?.color,
    }))}
  />
);

/**
 * `filter` makes a new array, so the reversal after it leaves the caller's list alone. The cut
 * follows the reversal and keeps the end of the list: a, b, c, d, e with `maxShown` 3 gives e, d,
 * c.
 */
function Stack({ people, ...options }: StackOptions & { readonly people: readonly Person[] }) {
  const { excludeSelf, maxShown = people.length, overlap = 0.1, showCount, unsetSize } = options;
  const self = useQuery(":current-account")?.id;
  // From right to left, so that each face lies on the one after it.
  const shown = people
    .filter(({ accountId }) => !excludeSelf || accountId !== self)
    .reverse()
    .slice(0, maxShown);
  const isCut = people.length > maxShown;
  // The size of 2 is for the space an entry takes, whatever the size of the face in it.
  const entry = (key: string, content: ReactNode) => (
    <span
      key={key}
      className={classes("flex-cc flex-n", !unsetSize && "w2 h2")}
      style={{ marginLeft: `${-overlap}rem` }}
    >
      {content}
    </span>
  );
  const bubble = (text: string) =>
    entry(
      "overflow",
      <span className={`avatar bg-ui-off muted f9 ba bw1 b--page ${sizeClasses(options.size)}`}>{text}</span>,
    );
  // The padding makes up for the negative margin of the entry at the edge, which would otherwise
  // stick out of the row.
  return (
    <span className="avatar-stack" style={{ paddingLeft: `${overlap}rem` }}>
      {isCut && !showCount && bubble(`+ ${people.length - maxShown}`)}
      {shown.map((person) => entry(person.key, <StackAvatar person={person} options={options} />))}
      {isCut && showCount && bubble(String(people.length))}
    </span>
  );
}

/**
 * A component for each person, since a hook can't be called in a loop whose length changes.
 */
function StackAvatar({ person, options }: { readonly person: Person; readonly options: AvatarOptions }) {
  // Spread before the id and the colour, so those of the person win; while the account is missing,
  // the id is still enough for a colour.
  const account = useQuery(":account-info", person.accountId);
  return (
    <Avatar
      {...options}
      member={{ ...account, id: person.accountId, color: person.color }}
      borderColorClass="b--page"
    />
  );
}
