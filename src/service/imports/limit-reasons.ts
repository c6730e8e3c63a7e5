import type { JobLimitError } from "@engines/jobs/heavy-job";

/** Why a file could not be read, as the end of a sentence. */
export const limitReasons: Readonly<Record<JobLimitError["limit"], string>> = {
  time: "reading it takes too long",
  memory: "it is too large",
  queue: "the service is busy. Please try again in a moment",
};
