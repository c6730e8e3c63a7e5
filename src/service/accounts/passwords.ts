import { randomBytes, type ScryptOptions, scrypt, timingSafeEqual } from "node:crypto";
import { availableParallelism } from "node:os";
import { fairTurns } from "@engines/jobs/fair-turns";
import { asker } from "@service/in-turns";
import { hourlyCounts } from "@service/requests/limits";

// 64 MB and about 0.2 s for each attempt, off the main thread.
const COST = { N: 2 ** 16, r: 8, p: 1 };

const scryptKey = (password: string, salt: Buffer, cost: typeof COST): Promise<Buffer> =>
  new Promise((resolve, reject) => {
    const options: ScryptOptions = { ...cost, maxmem: 256 * cost.N * cost.r };
    scrypt(password.normalize("NFKC"), salt, 32, options, (error, key) =>
      error ? reject(error) : resolve(key),
    );
  });

/** Whose password it would be, and from which network it comes. */
type Guess = readonly [address: string, network: string];

const wrong = hourlyCounts();
const wrongLately = (turn: string): number => turn.split(" ").reduce((sum, each) => sum + wrong.of(each), 0);

const FIRST = "";

/** Of Node's own, which are four unless whoever starts it wants more. */
const THREADS = Number(process.env["UV_THREADPOOL_SIZE"]) || 4;
/** One for each core, but for two threads that files and compression need. */
const AT_ONCE = Math.max(2, Math.min(availableParallelism(), THREADS - 2));

/** Those go first whose account and network have seen the fewest wrong passwords lately. */
const turns = fairTurns(AT_ONCE, AT_ONCE, (turn) => (turn === FIRST ? -1 : wrongLately(turn)));

/** The hash with all that is needed to check it, so that the cost can rise later. */
export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16);
  const key = await turns.run(asker() ?? FIRST, () => scryptKey(password, salt, COST));
  return ["scrypt", COST.N, COST.r, COST.p, salt.toString("base64"), key.toString("base64")].join("$");
}

const NOBODY = `scrypt$${COST.N}$${COST.r}$${COST.p}$${Buffer.alloc(16).toString("base64")}$${Buffer.alloc(32).toString("base64")}`;

/**
 * Takes equally long when there is no hash, so that the time doesn't tell which addresses have an account. What is no
 * guess is checked before all others.
 */
export async function isPassword(
  password: string,
  stored: string | undefined,
  guess?: Guess,
): Promise<boolean> {
  const [, N, r, p, salt = "", key = ""] = (stored ?? NOBODY).split("$");
  const expected = Buffer.from(key, "base64");
  const cost = { N: Number(N), r: Number(r), p: Number(p) };
  const work = () => scryptKey(password, Buffer.from(salt, "base64"), cost);
  const actual = await turns.run(guess?.join(" ") ?? FIRST, work);
  const isRight = timingSafeEqual(actual, expected) && stored !== undefined;
  if (!isRight) for (const each of guess ?? []) wrong.add(each);
  return isRight;
}
