import { isRecord } from "@model/data";

export type Provider = ":apple" | ":google";

/** What the service writes into the page about the ways to get an account. */
export type ServiceFacts = {
  /** The sign-up was started in one of our apps, which waits for it. */
  readonly "from-app?"?: boolean;
  /** The service can't send mail; it shows its messages to whoever runs it. */
  readonly "local-mail?"?: boolean;
  /** The service turns uploaded files into scripts. */
  readonly "imports?"?: boolean;
  readonly "sign-in-providers"?: readonly Provider[];
  readonly "captcha-site-key"?: string;
};

// Safe: only the service that serves the page writes its extra data.
export const serviceFacts = (extraData: unknown): ServiceFacts => (isRecord(extraData) ? extraData : {});
