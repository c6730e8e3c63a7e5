import type { Dict, Keyword, Path } from "@model/data";
import { type ActionId, allows, type PublicActionId, rightTo, type SubjectOf } from "@model/sharing/rights";
import type { Role } from "@model/sharing/roles";
import type { Account, Session } from "@service/accounts/records";
import { log } from "@service/log";
import type { Service } from "@service/start";
import { storageTrouble } from "@service/storage/trouble";
import type { Connection } from "./connections";
import { type Fields, fieldsOf, tooWeak } from "./request-checks";

/** What a client stores in its state: each value replaces what is at its path. */
export type StateUpdates = Dict<Path, unknown>;

export type UploadedFile = { readonly name: string; readonly content: Buffer };

/** Who asks, as the service itself found out. Nothing in it comes from the request's parameters. */
export type Request = Service & {
  readonly account: Account | undefined;
  readonly session: Session | undefined;
  readonly file: UploadedFile | undefined;
  /** Where the request came from, to slow down guessing. */
  readonly address: string;
  readonly "user-agent": string;
  /** The languages of the browser, as the header names them. */
  readonly "accept-language": string;
  /** What a page's token is tied to. */
  readonly "browser-id": string | undefined;
};

export type SignedIn = Request & { readonly account: Account; readonly session: Session };

/** The answer to an action; `then` goes to the event that follows it in the client. */
export type ActionReply = {
  readonly updates?: StateUpdates;
  readonly then?: Readonly<Record<string, unknown>>;
};

type Result<Value> = Value | Promise<Value>;
type Handler<Asker, Value> = (request: Asker, ...args: readonly unknown[]) => Result<Value>;

export type Served<Value> =
  | { readonly anonymous: true; readonly run: Handler<Request, Value> }
  | { readonly anonymous: false; readonly run: Handler<SignedIn, Value> };

const queries = new Map<Keyword, Served<StateUpdates>>();
const actions = new Map<Keyword, Served<ActionReply>>();
const messages = new Map<Keyword, MessageHandler>();

/** Of a whole query, action or message as it is written. */
const USUAL_LENGTH = 256 * 1024;
const lengths = new Map<Keyword, number>();

/** For an action or message that brings more than others, such as the words or the ids of a whole draft. */
export const takesLong = (id: Keyword, longest = Number.POSITIVE_INFINITY): void =>
  void lengths.set(id, longest);

export const longestOf = (id: Keyword): number => lengths.get(id) ?? USUAL_LENGTH;

/** Answers a query of signed-in clients. The handler checks the right to every record that it names. */
export function serveQuery(id: Keyword, run: Handler<SignedIn, StateUpdates>): void {
  queries.set(id, { anonymous: false, run });
}

/** Answers a query also for visitors without an account. */
export function servePublicQuery(id: Keyword, run: Handler<Request, StateUpdates>): void {
  queries.set(id, { anonymous: true, run });
}

/** What the actions on each kind of thing get of it. The folder that owns the kind declares it. */
// biome-ignore lint/suspicious/noEmptyInterface: the folders fill it
export interface Subjects {}

type Subject<Found> = Found & { readonly role: Role | undefined; readonly "made-by"?: string | undefined };
type Found<Id extends ActionId> =
  SubjectOf<Id> extends keyof Subjects
    ? Subjects[SubjectOf<Id>] & { readonly role: Role }
    : Readonly<Record<never, never>>;

const finders = new Map<Keyword, (request: SignedIn, fields: Fields) => Subject<object>>();

/** Finds what an action names, with the account's role in it. Throws for what the account may not know of. */
export function serveSubject<Of extends keyof Subjects & Keyword>(
  of: Of,
  find: (request: SignedIn, fields: Fields) => Subject<Subjects[Of]>,
): void {
  finders.set(of, find);
}

/** What the action is about, if the account has the right that the table asks for. */
function allowedSubject(request: SignedIn, id: ActionId, params: unknown): object {
  const right = rightTo(id);
  if (right === ":own") return {};
  const found = right && right !== ":anyone" && finders.get(right[0])?.(request, fieldsOf(params));
  if (!found || !allows(right, found.role, found["made-by"] === request.account.id)) throw tooWeak();
  return found;
}

/**
 * Runs an action of signed-in clients, once the right to what it names has been checked. For every other record that it
 * reads or changes the handler checks the right itself.
 */
export function serveAction<Id extends ActionId>(
  id: Id,
  run: (request: SignedIn, params: unknown, found: Found<Id>) => Result<ActionReply>,
): void {
  actions.set(id, {
    anonymous: false,
    // Safe: the finder of this action's kind has made it.
    run: (request, params) => run(request, params, allowedSubject(request, id, params) as Found<Id>),
  });
}

export function servePublicAction(id: PublicActionId, run: Handler<Request, ActionReply>): void {
  actions.set(id, { anonymous: true, run });
}

/** A request to an address of its own, beside "/data". */
export type HttpRequest = Request & {
  readonly params: unknown;
  /** The body as it came. */
  readonly bytes: readonly Buffer[];
  readonly query: URLSearchParams;
  /** The parts of the path that the pattern names. */
  readonly named: Readonly<Record<string, string>>;
  /** The signed-in account of a plain navigation, which carries a cookie and no other proof. */
  readonly visitor: Account | undefined;
  /** The header as it came, for addresses that take other keys than a login. */
  readonly authorization: string | undefined;
  /** The header by which a player asks for a part of a file. */
  readonly range: string | undefined;
  /** The languages that a browser asks for. Many programs that only look at a link send none. */
  readonly languages: string | undefined;
  readonly cookies: ReadonlyMap<string, string>;
};

export type HttpAnswer = {
  readonly status?: number;
  readonly body?: object;
  /** Sent instead of a body in Transit JSON. */
  readonly page?: string;
  /** Sent as it is, under the type that the headers name. */
  readonly file?: Buffer;
  /** The same of a file on the disk, from its first to its last byte, whatever its size. */
  readonly part?: { readonly path: string; readonly start: number; readonly end: number };
  readonly headers?: Readonly<Record<string, string | readonly string[]>>;
};

export type Route = {
  readonly method: "GET" | "POST";
  readonly pattern: RegExp;
  /** Also answers who presents an expired login; everybody else is told to sign in again. */
  readonly "any-session?"?: boolean;
  /** A form that the service's own page posts; it checks its token itself. */
  readonly "plain-form?"?: boolean;
  /** Who may send a large body. The work of somebody whose login has ended comes from a visitor. */
  readonly "large-from"?: ":everybody" | ":accounts";
  /** Gets only the bytes of the body: to read a large one costs many times its length. */
  readonly "unread?"?: boolean;
  /** Throws when whoever sends this (an account's id, else an address) may not even send the body. */
  readonly "before-body"?: (senderId: string) => void;
  readonly run: (request: HttpRequest) => Result<HttpAnswer>;
};

const routes: Route[] = [];

/** Answers an address such as "/drafts/:draft/export". */
export function serveRoute(
  address: `${Route["method"]} /${string}`,
  run: Route["run"],
  options: Omit<Route, "method" | "pattern" | "run"> = {},
): void {
  const [method, path = ""] = address.split(" ");
  const pattern = new RegExp(`^${path.replace(/:(\w+)/g, "(?<$1>[^/]+)")}$`);
  routes.push({ method: method as Route["method"], pattern, run, ...options });
}

export const routeOf = (method: string | undefined, path: string): Route | undefined =>
  routes.find((route) => route.method === method && route.pattern.test(path));

/** What may take long gives steps. Each is a transaction of its own, and others are answered in between. */
export type Steps = Generator<undefined, void>;
type Message = readonly [service: Service, connection: Connection, payload: unknown];
export type MessageHandler = ((...message: Message) => void) | ((...message: Message) => Steps);

/** Handles a message of the realtime channel. Those of one connection are handled in their order. */
export function serveMessage(id: Keyword, handler: MessageHandler): void {
  messages.set(id, handler);
}

type DisconnectHandler = (service: Service, connection: Connection) => void;
const disconnectHandlers: DisconnectHandler[] = [];

/** Runs after a connection has gone, for whatever reason. */
export const onDisconnect = (handler: DisconnectHandler): void => void disconnectHandlers.push(handler);
export const disconnected = (service: Service, connection: Connection): void => {
  for (const handler of disconnectHandlers) handler(service, connection);
};

const startHandlers: ((service: Service) => void)[] = [];

/** Runs once when the service has started, before its first request. */
export const onStart = (handler: (service: Service) => void): void => void startHandlers.push(handler);
export const started = (service: Service): void => {
  for (const handler of startHandlers) {
    try {
      handler(service);
    } catch (error) {
      // People must be able to read on a full disk; what can't be written now is done by the next start.
      const trouble = storageTrouble(error);
      if (!trouble) throw error;
      log.error(`${trouble}: the service has started without all that it writes then`);
    }
  }
};

type StopHandler = (service: Service) => Promise<void> | undefined;
const stopHandlers: StopHandler[] = [];

/** Runs when the service stops in good order. The store stays open until it has ended. */
export const onStop = (handler: StopHandler): void => void stopHandlers.push(handler);
export async function stopping(service: Service): Promise<void> {
  await Promise.all(stopHandlers.map((handler) => handler(service)));
}

/** All that can be asked for, so that a test can try each of them as a stranger. */
export const servedIds = () => ({
  queries: [...queries.keys()],
  actions: [...actions.keys()],
  messages: [...messages.keys()],
});

export const queryOf = (id: Keyword) => queries.get(id);
export const actionOf = (id: Keyword) => actions.get(id);
export const messageOf = (id: Keyword) => messages.get(id);
