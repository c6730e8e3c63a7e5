/*
 * Maps each kind of problem to the words for its button and for the title of its request. The
 * type, the order of the buttons and the check on values from settings all come from this one
 * record, so a new entry reaches all three.
 */
import type { Text } from "@model/texts/texts";

type Words = readonly [key: string, text: string];

export const translated = (text: Text, [key, english]: Words): string => text(key, english);

type ProblemWords = {
  readonly label: Words;
  /** The title of the request. */
  readonly request: Words;
};

/** What somebody can have trouble with, in the order of the choice. */
export const problems = {
  ":account": {
    label: ["account", "account"],
    request: ["support/account-problem", "Problem with my account"],
  },
  ":script": { label: ["script", "script"], request: ["support/script-problem", "Problem with my script"] },
  ":billing": { label: ["billing", "Billing"], request: ["support/billing-problem", "Billing Issue"] },
  ":other": { label: ["other", "other"], request: ["support/other-problem", "Other problem"] },
} as const satisfies Readonly<Record<string, ProblemWords>>;

export type Problem = keyof typeof problems;

/**
 * Only own keys count, so an inherited name such as "toString" isn't taken for a problem.
 */
export const isProblem = (value: unknown): value is Problem =>
  typeof value === "string" && Object.hasOwn(problems, value);
