import type { Settings } from "@service/settings";

const VERIFY = "https://challenges.cloudflare.com/turnstile/v0/siteverify";

/** Asks the captcha's vendor about an answer; true where no captcha is set up. */
export async function passesCaptcha({ captcha }: Settings, answer: string): Promise<boolean> {
  if (!captcha) return true;
  if (!answer) return false;
  const response = await fetch(VERIFY, {
    method: "POST",
    body: new URLSearchParams({ secret: captcha.secret, response: answer }),
    signal: AbortSignal.timeout(10_000),
  });
  const verdict = (await response.json()) as { readonly success?: unknown };
  return verdict.success === true;
}
