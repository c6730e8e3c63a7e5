// What writers ask of whoever runs the service: kept as a file, and mailed when there is a way.
import { type Keyword, print } from "@model/data";
import { appName } from "@model/product/build";
import { log } from "@service/log";
import type { Mail } from "@service/outside/mail";
import { tellFacts } from "@service/requests/facts";
import { beginAsked } from "@service/requests/once";
import { type SignedIn, serveAction } from "@service/requests/registry";
import { type Fields, fieldsOf, refused } from "@service/requests/request-checks";
import { keepReport, refuseFlood, withoutSecrets } from "./reports";

tellFacts(({ settings: { supportEmail } }) => (supportEmail ? { "support-email": supportEmail } : {}));

/**
 * Counted after trimming: a body of exactly 100,000 passes, one more is refused.
 */
const MOST_CHARACTERS = 100_000;

/**
 * Anything but a string becomes empty, so odd input from a client can't make the callers throw.
 */
const textOf = (value: unknown): string => (typeof value === "string" ? value.trim() : "");

function mailOf({ account }: SignedIn, to: string, request: Fields): Mail {
  const { body, title, topic, crash, "env-info": environment, "urgent?": isUrgent } = request;
  // Urgent shows only for a real true, and crash only when there is one. Each detail becomes a
  // line of its own, without its secrets.
  const details = {
    topic,
    ...(isUrgent === true && { urgent: true }),
    environment,
    ...(crash ? { crash } : {}),
  };
  const lines = Object.entries(details).map(([name, value]) => `${name}: ${print(withoutSecrets(value))}`);
  return {
    to,
    replyTo: account.email ?? undefined,
    subject: `${appName}: ${textOf(title).slice(0, 200) || "Support request"}`,
    text: [
      textOf(body),
      "--",
      `from: ${account.name ?? ""} <${account.email ?? "guest"}>, account ${account.id}`,
      ...lines,
    ].join("\n\n"),
  };
}

/**
 * False both when mail isn't set up and when sending fails. It doesn't pass the failure on, since
 * the request is already kept as a file by then.
 */
async function isMailed(asked: SignedIn, request: Fields): Promise<boolean> {
  const { mailCommand, supportEmail } = asked.settings;
  if (!mailCommand || !supportEmail) return false;
  try {
    await asked.mail(mailOf(asked, supportEmail, request));
    return true;
  } catch (error) {
    log.error("A support request could not be mailed", error);
    return false;
  }
}

for (const id of [":support/send-message", ":support/create-request"] satisfies Keyword[]) {
  serveAction(id, async (asked, params) => {
    const request = fieldsOf(params);
    if (textOf(request["body"]).length > MOST_CHARACTERS)
      throw refused("This message is too long. Please shorten it to 100,000 characters.");
    // The same counter stands before "/wips" and "/debug/state"; here it goes by account.
    refuseFlood(asked.account.id);
    beginAsked();
    // Kept before mailing, so a failed mail loses nothing. Without room this throws a 507, and no
    // mail goes out either.
    const file = keepReport(asked, "request", { account: asked.account.id, request });
    const mailed = await isMailed(asked, request);
    // Without a mail, this line in the log is what points to the file.
    if (!mailed) log.info(`Somebody asks for support: ${file}`);
    return { then: { "mailed?": mailed } };
  });
}
