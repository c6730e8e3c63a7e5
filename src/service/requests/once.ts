// What changes something is asked for under an id of its own. Whoever gets no answer asks again under the same id: the
// service does it once, and answers as it did the first time.
import { AsyncLocalStorage } from "node:async_hooks";
import { deflateRawSync, inflateRawSync } from "node:zlib";
import { decode, encodeInPieces } from "@model/data";
import { forgetWith } from "@service/accounts/forgetting";
import { log } from "@service/log";
import type { Service } from "@service/start";
import { hashToken, sealedWith, unsealedWith } from "@service/storage/secrets";
import { recordKind, type Store } from "@service/storage/store";
import { type HttpAnswer, onStart } from "./registry";
import { Refusal } from "./request-checks";

type Done = {
  /** Missing, like the time and the answer, in what older versions have stored. */
  readonly id?: string;
  /** Nobody's is "". */
  readonly "account-id": string;
  readonly "done-at"?: Date;
  /** It may hold a login, so only the id of the request opens it. What was very long is missing. */
  readonly "sealed-answer"?: string;
  /** Something was stored for it, and the rest is under way. */
  readonly "begun?"?: true;
};

declare module "@service/storage/store" {
  interface Records {
    ":done-requests": Done;
  }
}

recordKind(":done-requests", ["account-id"]);
forgetWith(":accounts", ":done-requests", "account-id");

/** Of each account; the oldest go. */
const MOST_KEPT = 300;
/** A desk of some hundred scripts. */
const MOST_LETTERS = 100_000;

function sealedAnswer(secret: string, answer: HttpAnswer): string | undefined {
  let text = "";
  for (const piece of encodeInPieces(answer)) {
    text += piece;
    if (text.length > MOST_LETTERS) return undefined;
  }
  return sealedWith(secret, deflateRawSync(text).toString("base64"));
}

function openedAnswer(secret: string, sealed: string | undefined): HttpAnswer {
  if (sealed === undefined) return { body: {} };
  // Safe: `sealedAnswer` has written it.
  return decode(inflateRawSync(Buffer.from(unsealedWith(secret, sealed), "base64")).toString()) as HttpAnswer;
}

function keep(
  store: Store,
  accountId: string,
  id: string,
  end: Pick<Done, "sealed-answer" | "begun?">,
): void {
  store.put(":done-requests", id, { id, "account-id": accountId, "done-at": new Date(), ...end });
  const all = store.find(":done-requests", "account-id", accountId);
  if (all.length <= MOST_KEPT) return;
  const age = ({ "done-at": at }: Done) => at?.getTime() ?? 0;
  for (const { id } of [...all].sort((a, b) => age(b) - age(a)).slice(MOST_KEPT))
    if (id) store.remove(":done-requests", id);
}

type Result<Value> = Value | Promise<Value>;

/** Goes to disk whole. What was stored before a refusal stays, such as a count of wrong codes. */
function inOneStep<Value>(store: Store, work: () => Value): Value {
  const end = store.transaction((): { readonly value: Value } | { readonly refusal: Refusal } => {
    try {
      return { value: work() };
    } catch (error) {
      if (error instanceof Refusal) return { refusal: error };
      throw error;
    }
  });
  if ("refusal" in end) throw end.refusal;
  return end.value;
}

/** One that is being answered. If it stores something in several steps, it is marked as begun with the first of them. */
type Asked = {
  hasStored: boolean;
  mark?: (() => void) | undefined;
  readonly keepAnswer: (answer: HttpAnswer) => boolean;
  isKept?: boolean;
};
const asking = new AsyncLocalStorage<Asked>();

/** Also for what leaves a trace beside the store, such as a mail. */
export function beginAsked(): void {
  const asked = asking.getStore();
  if (!asked) return;
  asked.hasStored = true;
  const { mark } = asked;
  asked.mark = undefined;
  mark?.();
}

onStart(({ store }) => store.onWrite(beginAsked));

/** For what creates something after a wait: it goes to disk together with its answer, or not at all. */
export function inLastStep({ store }: Pick<Service, "store">, work: () => HttpAnswer): HttpAnswer {
  const asked = asking.getStore();
  const [answer, isKept] = store.transaction(() => {
    const given = work();
    return [given, asked?.keepAnswer(given)] as const;
  });
  if (asked && isKept) asked.isKept = true;
  return answer;
}

const interrupted = () =>
  new Refusal(422, {
    "backend.mutations/error":
      "The service was stopped while it did this. Please look what has become of it before you ask again.",
  });

const underWay = new Map<string, Promise<HttpAnswer>>();

/** Whatever is refused or fails may come again. */
export function doOnce(
  { store }: Pick<Service, "store">,
  request: { readonly accountId: string; readonly secret: string },
  work: () => Result<HttpAnswer>,
): Result<HttpAnswer> {
  const { accountId, secret } = request;
  const id = `${accountId} ${hashToken(secret)}`;
  const earlier = underWay.get(id);
  if (earlier) return earlier;
  const done = store.get(":done-requests", id);
  if (done?.["begun?"]) throw interrupted();
  if (done) return openedAnswer(secret, done["sealed-answer"]);
  const keepAnswer = (answer: HttpAnswer): boolean => {
    // A file or a page is made anew, which changes nothing. An account that was closed leaves nothing behind.
    const isKept = Boolean(answer.body && (accountId === "" || store.get(":accounts", accountId)));
    const sealed = isKept ? sealedAnswer(secret, answer) : undefined;
    if (isKept) keep(store, accountId, id, sealed === undefined ? {} : { "sealed-answer": sealed });
    return isKept;
  };
  const asked: Asked = { hasStored: false, keepAnswer };
  const answer = asking.run(asked, () =>
    inOneStep(store, () => {
      const given = work();
      const mark = () => keep(store, accountId, id, { "begun?": true });
      if (!(given instanceof Promise)) keepAnswer(given);
      else if (!asked.hasStored) asked.mark = mark;
      else if (!asked.isKept) mark();
      return given;
    }),
  );
  if (!(answer instanceof Promise)) return answer;
  const end = (given?: HttpAnswer) => {
    asked.mark = undefined;
    try {
      const isKept = given !== undefined && (asked.isKept || keepAnswer(given));
      if (!isKept && store.get(":done-requests", id)) store.remove(":done-requests", id);
    } catch (error) {
      log.error("An answer could not be kept", error);
    }
  };
  const kept = answer
    .then(
      (given) => {
        end(given);
        return given;
      },
      (error: unknown) => {
        end();
        throw error;
      },
    )
    .finally(() => underWay.delete(id));
  underWay.set(id, kept);
  return kept;
}
