// The operator's file, `deployment.json` in the data folder. It says what no screen can make.
import { readFileSync } from "node:fs";
import { join } from "node:path";
import type { Banners, SidebarCard } from "@model/desk/announcements";
import { SettingsError } from "@service/settings";
import { banners, sidebarCard } from "./announcements";
import {
  count,
  email,
  FILE,
  filledList,
  flag,
  id,
  list,
  object,
  optional,
  type Reader,
  text,
  webAddress,
  wrong,
} from "./readers";

/** An organisation or a standalone team as it starts out. */
type FirstGroup = {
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
  readonly banners?: Banners;
  readonly sidebarCard?: SidebarCard;
};

const group = (teachingKey: string): Reader<FirstGroup> =>
  object((entry) => ({
    id: entry("id", id),
    name: entry("name", text),
    isForTeaching: entry(teachingKey, flag),
    capacity: entry("capacity", count),
    admins: entry("admins", filledList(email)),
  }));

const client: Reader<OauthClient> = object((entry) => ({
  id: entry("id", id),
  name: entry("name", text),
  secret: entry("secret", text),
  redirects: entry("redirects", filledList(webAddress)),
}));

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
    const { code } = error as NodeJS.ErrnoException;
    if (code === "ENOENT") return {};
    if (code === "EACCES") throw new SettingsError(`This account may not read ${join(dataDir, FILE)}.`);
    if (!(error instanceof SyntaxError)) throw error;
    // The parser's own words may quote a secret.
    const position = /position \d+/.exec(error.message)?.[0];
    throw new SettingsError(`${FILE} is not valid JSON${position ? ` at ${position}` : ""}.`);
  }
}

const whole: Reader<Deployment> = object((entry) => ({
  staff: entry("staff", list(email)),
  organizations: entry("organizations", list(group("school"))),
  teams: entry("teams", list(group("classroom"))),
  clients: entry("clients", list(client)),
  banners: entry("banners", optional(banners)),
  sidebarCard: entry("sidebar-card", optional(sidebarCard)),
}));

export function readDeployment(dataDir: string): Deployment {
  const deployment = whole(parsedFile(dataDir), "");
  refuseRepeats([...deployment.organizations, ...deployment.teams]);
  refuseRepeats(deployment.clients);
  return deployment;
}
