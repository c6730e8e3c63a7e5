// The operator's file, `deployment.json` in the data folder. It says what no screen can make.
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { emailOf } from "@service/accounts/accounts";
import { SettingsError } from "@service/settings";

/** An organisation or a standalone team as it starts out. */
export type FirstGroup = {
  readonly id: string;
  readonly name: string;
  /** A school or a classroom. */
  readonly isForTeaching: boolean;
  /** Of an organisation: that of each team made in it. */
  readonly capacity: number | undefined;
  readonly admins: readonly string[];
};

/** Another website that may ask who a writer is. */
export type OauthClient = {
  readonly id: string;
  readonly name: string;
  readonly secret: string;
  readonly redirects: readonly string[];
};

export type Deployment = {
  readonly staff: readonly string[];
  readonly organizations: readonly FirstGroup[];
  readonly teams: readonly FirstGroup[];
  readonly clients: readonly OauthClient[];
};

const FILE = "deployment.json";

/** Checks one value of the file; `at` names it for the operator. */
type Reader<Value> = (value: unknown, at: string) => Value;

function wrong(at: string, expected: string): never {
  throw new SettingsError(`In ${FILE}, ${at} must be ${expected}.`);
}

const text: Reader<string> = (value, at) =>
  typeof value === "string" && value.trim() !== "" ? value.trim() : wrong(at, "a text");

const id: Reader<string> = (value, at) =>
  /^[\w.-]{1,100}$/.test(text(value, at))
    ? text(value, at)
    : wrong(at, "made of letters, digits and hyphens");

const email: Reader<string> = (value, at) => emailOf(text(value, at)) ?? wrong(at, "an email address");

const flag: Reader<boolean> = (value = false, at) =>
  typeof value === "boolean" ? value : wrong(at, "true or false");

const count: Reader<number | undefined> = (value, at) =>
  value === undefined || (typeof value === "number" && Number.isInteger(value) && value > 0)
    ? value
    : wrong(at, "a whole number above 0");

const webAddress: Reader<string> = (value, at) => {
  const address = text(value, at);
  return URL.canParse(address) && /^https?:\/\/[^#]+$/.test(address)
    ? address
    : wrong(at, "a web address without a fragment");
};

const list =
  <Item>(item: Reader<Item>): Reader<readonly Item[]> =>
  (value = [], at) =>
    Array.isArray(value) ? value.map((each, index) => item(each, `${at}[${index}]`)) : wrong(at, "a list");

const filledList =
  <Item>(item: Reader<Item>): Reader<readonly Item[]> =>
  (value, at) => {
    const items = list(item)(value, at);
    return items.length > 0 ? items : wrong(at, "a list with at least one entry");
  };

/** Gives a function that reads the object's entries. */
function entriesAt(value: unknown, at: string) {
  if (typeof value !== "object" || value === null || Array.isArray(value))
    wrong(at || "the whole", "an object");
  return <Value>(name: string, read: Reader<Value>): Value =>
    read(Reflect.get(value, name), at ? `${at}.${name}` : name);
}

const group =
  (teachingKey: string): Reader<FirstGroup> =>
  (value, at) => {
    const entry = entriesAt(value, at);
    return {
      id: entry("id", id),
      name: entry("name", text),
      isForTeaching: entry(teachingKey, flag),
      capacity: entry("capacity", count),
      admins: entry("admins", filledList(email)),
    };
  };

const client: Reader<OauthClient> = (value, at) => {
  const entry = entriesAt(value, at);
  return {
    id: entry("id", id),
    name: entry("name", text),
    secret: entry("secret", text),
    redirects: entry("redirects", filledList(webAddress)),
  };
};

function refuseRepeats(records: readonly { readonly id: string }[]): void {
  const repeated = records.find(
    (record, index) => records.findIndex((other) => other.id === record.id) < index,
  );
  if (repeated) wrong(`the id "${repeated.id}"`, "used only once");
}

function parsedFile(dataDir: string): unknown {
  try {
    return JSON.parse(readFileSync(join(dataDir, FILE), "utf8"));
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT") return {};
    if (!(error instanceof SyntaxError)) throw error;
    // The parser's own words may quote a secret.
    const position = /position \d+/.exec(error.message)?.[0];
    throw new SettingsError(`${FILE} is not valid JSON${position ? ` at ${position}` : ""}.`);
  }
}

export function readDeployment(dataDir: string): Deployment {
  const entry = entriesAt(parsedFile(dataDir), "");
  const deployment = {
    staff: entry("staff", list(email)),
    organizations: entry("organizations", list(group("school"))),
    teams: entry("teams", list(group("classroom"))),
    clients: entry("clients", list(client)),
  };
  refuseRepeats([...deployment.organizations, ...deployment.teams]);
  refuseRepeats(deployment.clients);
  return deployment;
}
