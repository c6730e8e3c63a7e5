// Answers for whoever isn't our client: other programs, and browsers on their way elsewhere.
import type { HttpAnswer } from "./registry";

export const jsonAnswer = (
  value: unknown,
  status = 200,
  headers: HttpAnswer["headers"] = {},
): HttpAnswer => ({
  status,
  file: Buffer.from(JSON.stringify(value)),
  headers: { "content-type": "application/json; charset=utf-8", ...headers },
});

/** The browser follows with a GET, also after a POST. */
export const redirectTo = (location: string, headers: HttpAnswer["headers"] = {}): HttpAnswer => ({
  status: 303,
  page: "",
  headers: { location, "referrer-policy": "no-referrer", ...headers },
});

export const bearerOf = (authorization: string | undefined): string | undefined =>
  /^Bearer (\S+)$/i.exec(authorization ?? "")?.[1];

export const unknownBearer = (): HttpAnswer =>
  jsonAnswer({ error: "invalid_token" }, 401, { "www-authenticate": "Bearer" });
