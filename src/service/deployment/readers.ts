import { emailOf } from "@service/accounts/accounts";
import { SettingsError } from "@service/settings";

export const FILE = "deployment.json";

/** Checks one value of the file; `at` names it for the operator. */
export type Reader<Value> = (value: unknown, at: string) => Value;

export function wrong(at: string, expected: string): never {
  throw new SettingsError(`In ${FILE}, ${at} must be ${expected}.`);
}

export const text: Reader<string> = (value, at) =>
  typeof value === "string" && value.trim() !== "" ? value.trim() : wrong(at, "a text");

export const id: Reader<string> = (value, at) =>
  /^[\w.-]{1,100}$/.test(text(value, at))
    ? text(value, at)
    : wrong(at, "made of letters, digits and hyphens");

export const email: Reader<string> = (value, at) => emailOf(text(value, at)) ?? wrong(at, "an email address");

export const flag: Reader<boolean> = (value = false, at) =>
  typeof value === "boolean" ? value : wrong(at, "true or false");

export const count: Reader<number | undefined> = (value, at) =>
  value === undefined || (typeof value === "number" && Number.isInteger(value) && value > 0)
    ? value
    : wrong(at, "a whole number above 0");

export const webAddress: Reader<string> = (value, at) => {
  const address = text(value, at);
  return URL.canParse(address) && /^https?:\/\/[^#]+$/.test(address)
    ? address
    : wrong(at, "a web address without a fragment");
};

export const list =
  <Item>(item: Reader<Item>): Reader<readonly Item[]> =>
  (value = [], at) =>
    Array.isArray(value) ? value.map((each, index) => item(each, `${at}[${index}]`)) : wrong(at, "a list");

export const filledList =
  <Item>(item: Reader<Item>): Reader<readonly Item[]> =>
  (value, at) => {
    const items = list(item)(value, at);
    return items.length > 0 ? items : wrong(at, "a list with at least one entry");
  };

type Entry = <Value>(name: string, read: Reader<Value>) => Value;

/** An object whose entries are all read; a misspelt one would do nothing. */
export const object =
  <Value>(read: (entry: Entry) => Value): Reader<Value> =>
  (value, at) => {
    if (typeof value !== "object" || value === null || Array.isArray(value))
      return wrong(at || "the whole", "an object");
    const placeOf = (name: string) => (at ? `${at}.${name}` : name);
    const known = new Set<string>();
    const made = read((name, readEntry) => {
      known.add(name);
      return readEntry(Reflect.get(value, name), placeOf(name));
    });
    const unknown = Object.keys(value).find((name) => !known.has(name));
    return unknown === undefined
      ? made
      : wrong(`the key "${placeOf(unknown)}"`, `one of ${[...known].join(", ")}`);
  };

export const optional =
  <Value>(read: Reader<Value>): Reader<Value | undefined> =>
  (value, at) =>
    value === undefined ? undefined : read(value, at);
