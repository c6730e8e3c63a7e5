import {
  createCipheriv,
  createDecipheriv,
  createHash,
  createHmac,
  randomBytes,
  timingSafeEqual,
} from "node:crypto";
import { readFileSync, renameSync, writeFileSync } from "node:fs";
import { join } from "node:path";

/** Some programs don't take a "-" or "_" at the end of a link as a part of it. */
export function randomToken(bytes = 32): string {
  const token = randomBytes(bytes).toString("base64url");
  return /[-_]$/.test(token) ? randomToken(bytes) : token;
}

/** Tokens are long and random, so one fast hash is enough to keep them out of the database. */
export const hashToken = (token: string): string => createHash("sha256").update(token).digest("base64url");

/** Takes the same time wherever the two differ. */
export function sameText(a: string, b: string): boolean {
  const left = createHash("sha256").update(a).digest();
  return timingSafeEqual(left, createHash("sha256").update(b).digest());
}

/** The data folder's own random key, made at the first start. */
export function loadKey(dataDir: string): string {
  const file = join(dataDir, "secret-key");
  try {
    const key = readFileSync(file, "utf8").trim();
    if (key) return key;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "ENOENT") throw error;
  }
  const key = randomToken();
  // On a full disk, or after a power cut, the file would be there without the key: one that everybody knows.
  const part = `${file}.part`;
  writeFileSync(part, `${key}\n`, { mode: 0o600, flush: true });
  renameSync(part, file);
  return key;
}

/** Ids that only this service can have given out for that purpose. */
export function signedIds(key: string, purpose: string) {
  const sign = (id: string): string =>
    `${id}.${createHmac("sha256", key).update(`${purpose}:${id}`).digest("base64url")}`;
  return {
    sign,
    /** Nothing when it isn't ours. */
    read(signed: string | null | undefined): string | undefined {
      const id = signed?.slice(0, signed.indexOf("."));
      return signed && id && sameText(signed, sign(id)) ? id : undefined;
    },
  };
}

/**
 * Tokens that show that a request comes from a page of ours. Each belongs to one browser, told by a random
 * cookie. A client without cookies has nothing that a foreign page could misuse; there the token only has to
 * be one of ours.
 */
export function csrfTokens(key: string) {
  const { sign, read } = signedIds(key, "csrf");
  return {
    tokenFor: sign,
    isValid(token: string | undefined, browserId: string | undefined): boolean {
      const id = read(token);
      return id !== undefined && (browserId === undefined || browserId === id);
    },
  };
}

const sealingKey = (password: string): Buffer => createHash("sha256").update(`seal:${password}`).digest();

/** Only who has the password can read it. */
export function sealedWith(password: string, secret: string): string {
  const nonce = randomBytes(12);
  const cipher = createCipheriv("aes-256-gcm", sealingKey(password), nonce);
  const text = Buffer.concat([cipher.update(secret, "utf8"), cipher.final()]);
  return Buffer.concat([nonce, cipher.getAuthTag(), text]).toString("base64url");
}

export function unsealedWith(password: string, stored: string): string {
  const bytes = Buffer.from(stored, "base64url");
  const cipher = createDecipheriv("aes-256-gcm", sealingKey(password), bytes.subarray(0, 12));
  cipher.setAuthTag(bytes.subarray(12, 28));
  return Buffer.concat([cipher.update(bytes.subarray(28)), cipher.final()]).toString("utf8");
}

/** For a secret that the service must read again: the database alone doesn't give it away. */
export const sealed = (dataDir: string, secret: string): string => sealedWith(loadKey(dataDir), secret);
export const unsealed = (dataDir: string, stored: string): string => unsealedWith(loadKey(dataDir), stored);
