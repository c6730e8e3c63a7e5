import { randomBytes, type ScryptOptions, scrypt, timingSafeEqual } from "node:crypto";

// 64 MB and about 0.2 s for each attempt, off the main thread.
const COST = { N: 2 ** 16, r: 8, p: 1 };

const scryptKey = (password: string, salt: Buffer, cost: typeof COST): Promise<Buffer> =>
  new Promise((resolve, reject) => {
    const options: ScryptOptions = { ...cost, maxmem: 256 * cost.N * cost.r };
    scrypt(password.normalize("NFKC"), salt, 32, options, (error, key) =>
      error ? reject(error) : resolve(key),
    );
  });

/** Two at a time: files and compression need the other threads of Node's pool. */
const lanes: Promise<unknown>[] = [Promise.resolve(), Promise.resolve()];

function derive(password: string, salt: Buffer, cost: typeof COST): Promise<Buffer> {
  const key = lanes.shift()!.then(() => scryptKey(password, salt, cost));
  lanes.push(key.catch(() => undefined));
  return key;
}

/** The hash with all that is needed to check it, so that the cost can rise later. */
export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16);
  const key = await derive(password, salt, COST);
  return ["scrypt", COST.N, COST.r, COST.p, salt.toString("base64"), key.toString("base64")].join("$");
}

const NOBODY = `scrypt$${COST.N}$${COST.r}$${COST.p}$${Buffer.alloc(16).toString("base64")}$${Buffer.alloc(32).toString("base64")}`;

/** Takes equally long when there is no hash, so that the time doesn't tell which addresses have an account. */
export async function isPassword(password: string, stored: string | undefined): Promise<boolean> {
  const [, N, r, p, salt = "", key = ""] = (stored ?? NOBODY).split("$");
  const expected = Buffer.from(key, "base64");
  const actual = await derive(password, Buffer.from(salt, "base64"), {
    N: Number(N),
    r: Number(r),
    p: Number(p),
  });
  return timingSafeEqual(actual, expected) && stored !== undefined;
}
