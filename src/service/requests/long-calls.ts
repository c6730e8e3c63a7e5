import { isRecord, type Keyword } from "@model/data";
import { longestOf } from "./registry";
import { Refusal, receiveInTurns } from "./request-checks";

/** As our clients write it: a message begins with its id, and a request with what it asks for. */
const idAtStart = (text: string): unknown => /\["~(:[^"]+)"/.exec(text.slice(0, 200))?.[1];

const longestWith = (id: unknown): number => longestOf(id as Keyword); // safe: what is no known id has the usual limit

/** How long a call that begins like this can be. */
export const longestCall = (start: string): number => longestWith(idAtStart(start));

function idIn(value: unknown): unknown {
  const call = isRecord(value) ? (value["mutation"] ?? value["query"]) : value;
  return Array.isArray(call) ? call[0] : undefined;
}

function refuseLong({ length }: string, id: unknown): void {
  if (length <= longestWith(id)) return;
  const error = "This is longer than it can be.";
  throw new Refusal(413, { "backend.mutations/error": error, error });
}

/** Reads a request or message of any length, unless it is longer than what it asks for takes. */
export async function receiveCall(text: string, sender: string): Promise<unknown> {
  // Refused now, it costs nothing; but it may only seem to ask for something that takes more.
  refuseLong(text, idAtStart(text));
  const value = await receiveInTurns(text, sender);
  refuseLong(text, idIn(value));
  return value;
}
