import { decode, entries, isRecord, isUuid, Tagged, ValueSet } from "@model/data";

/**
 * A request that is turned down. The body is what the client acts on; 403 is only for a stale page token,
 * since the client then fetches a new one and asks again.
 */
export class Refusal extends Error {
  constructor(
    readonly status: 400 | 401 | 403 | 404 | 413 | 422 | 429 | 500 | 507,
    readonly body: Readonly<Record<string, unknown>> = {},
  ) {
    super(`Refused with ${status}`);
  }
}

/** Turned down for a reason that the client shows to its user. */
export const refused = (reason: string): Refusal =>
  new Refusal(422, { "backend.mutations/error": reason, error: reason });

/** For what isn't there and for what this account may not know about; nobody can tell the two apart. */
export const notFound = (): Refusal => new Refusal(404, { "backend.mutations/error": "Not found" });

/** For who sees a thing but has too weak a role for what they ask. */
export const tooWeak = (): Refusal => refused("You don't have the rights to do this.");

const malformed = (what: string): Refusal =>
  new Refusal(400, { "backend.mutations/error": `Malformed ${what}` });

const MAX_DEPTH = 60;

function checkValue(value: unknown, depth: number): void {
  if (typeof value !== "object" || value === null || value instanceof Date) return;
  if (depth > MAX_DEPTH || value instanceof Tagged) throw malformed("data");
  if (Array.isArray(value) || value instanceof ValueSet) {
    for (const item of value) checkValue(item, depth + 1);
  } else if (isRecord(value)) {
    // Copied key by key, such a map would get another prototype, and could never be written again.
    if (Object.hasOwn(value, "__proto__")) throw malformed("data");
    for (const name in value) checkValue(value[name], depth + 1);
  } else {
    for (const [key, item] of entries(value as never) as Iterable<[unknown, unknown]>) {
      checkValue(key, depth + 1);
      checkValue(item, depth + 1);
    }
  }
}

/** Reads what a client sent. Unreadable text, unknown kinds of values and endless nesting are refused. */
export function receive(text: string): unknown {
  let value: unknown;
  try {
    value = decode(text, { isForeign: true });
  } catch {
    throw malformed("data");
  }
  checkValue(value, 0);
  return value;
}

/** What is stored travels again inside operations, envelopes and outboxes, which need levels of their own. */
const MAX_STORED_DEPTH = 30;

/** Whether a client could send it back, when it is stored so many levels down. */
export function isStorable(value: unknown, levelsDown = 0): boolean {
  try {
    checkValue(value, MAX_DEPTH - MAX_STORED_DEPTH + levelsDown);
    return true;
  } catch (error) {
    if (error instanceof Refusal) return false;
    throw error;
  }
}

export type Fields = Readonly<Record<string, unknown>>;

export function fieldsOf(value: unknown): Fields {
  if (!isRecord(value)) throw malformed("parameters");
  return value;
}

/** A text, "" when it is missing. */
export function optionalText(fields: Fields, name: string, maxLength = 10_000): string {
  const value = fields[name];
  if (value === undefined || value === null) return "";
  if (typeof value !== "string" || value.length > maxLength) throw malformed(name);
  return value;
}

export function requiredText(fields: Fields, name: string, maxLength = 10_000): string {
  const value = optionalText(fields, name, maxLength);
  if (value === "") throw malformed(name);
  return value;
}

/** Ids of records are texts; only their form is checked here, never whose they are. */
export const requiredId = (fields: Fields, name: string): string => requiredText(fields, name, 100);

export const optionalId = (fields: Fields, name: string): string | undefined =>
  optionalText(fields, name, 100) || undefined;

export function requiredUuid(fields: Fields, name: string): string {
  const value = fields[name];
  if (!isUuid(value)) throw malformed(name);
  return value;
}

export function wholeNumber(fields: Fields, name: string): number {
  const value = fields[name];
  if (typeof value !== "number" || !Number.isSafeInteger(value) || value < 0) throw malformed(name);
  return value;
}

export const isText = (value: unknown): value is string => typeof value === "string";
