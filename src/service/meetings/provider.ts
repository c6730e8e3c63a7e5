/** Whoever hosts video meetings. A grant is what it gave an account to act in its name. */
export type MeetingProvider = {
  /** Where the writer allows it; from there the browser comes back with `code` and `state`. */
  consentAddress(state: string, returnTo: string): string;
  grantOf(code: string, returnTo: string): Promise<string>;
  /** A grant may be good for one use, so the next one is handed to `keep` first. Gives the address to join. */
  startMeeting(grant: string, title: string, keep: (next: string) => void): Promise<string>;
};

declare module "@model/product/service-facts" {
  interface ServiceFacts {
    readonly "meetings?"?: boolean;
  }
}

async function post(address: string, authorization: string, body: URLSearchParams | object) {
  const isForm = body instanceof URLSearchParams;
  const answer = await fetch(address, {
    method: "POST",
    headers: { authorization, ...(!isForm && { "content-type": "application/json" }) },
    body: isForm ? body : JSON.stringify(body),
    signal: AbortSignal.timeout(15_000),
  });
  if (!answer.ok) throw new Error(`The provider of meetings answered with ${answer.status}`);
  const fields: Readonly<Record<string, unknown>> = await answer.json();
  return (name: string): string => {
    const value = fields[name];
    if (typeof value !== "string") throw new Error(`The provider of meetings sent no ${name}`);
    return value;
  };
}

export function zoomProvider(
  id: string | undefined,
  secret: string | undefined,
): MeetingProvider | undefined {
  if (!id || !secret) return undefined;
  const tokens = (fields: Record<string, string>) =>
    post("https://zoom.us/oauth/token", `Basic ${btoa(`${id}:${secret}`)}`, new URLSearchParams(fields));
  return {
    consentAddress: (state, returnTo) =>
      `https://zoom.us/oauth/authorize?${new URLSearchParams({ response_type: "code", client_id: id, redirect_uri: returnTo, state })}`,
    grantOf: async (code, returnTo) =>
      (await tokens({ grant_type: "authorization_code", code, redirect_uri: returnTo }))("refresh_token"),
    async startMeeting(grant, title, keep) {
      const renewed = await tokens({ grant_type: "refresh_token", refresh_token: grant });
      keep(renewed("refresh_token"));
      const bearer = `Bearer ${renewed("access_token")}`;
      return (await post("https://api.zoom.us/v2/users/me/meetings", bearer, { topic: title, type: 1 }))(
        "join_url",
      );
    },
  };
}
