import type { Id } from "@model/data";

/** The account under which the assistant edits and answers. It has no record and can't sign in. */
export const assistantAccountId = "XmvwAP" as Id<"account">;
