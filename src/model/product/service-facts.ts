import { isRecord } from "@model/data";

export type Provider = ":apple" | ":google";

/**
 * What this service can do. Anybody may know it: it stands in the page's extra data and in the answer of
 * "/hello". A subject adds its own by declaration merging, and the service tells them with `tellFacts`.
 */
export interface ServiceFacts {
  /** The visit was started in one of our apps, which waits for the login. */
  readonly "from-app?"?: boolean;
  /** The service can't send mail; it shows its messages to whoever runs it. */
  readonly "local-mail?"?: boolean;
  /** The service turns uploaded files into scripts. */
  readonly "imports?"?: boolean;
  /** A language model is set up. */
  readonly "model?"?: boolean;
  /** It makes pictures of words, and videos of pictures. */
  readonly "pictures?"?: boolean;
  readonly "videos?"?: boolean;
  /** The names of the help videos that it has. */
  readonly "help-videos"?: readonly string[];
  readonly "sign-in-providers"?: readonly Provider[];
  readonly "captcha-site-key"?: string;
  /** The pages that somebody agrees to with an account. */
  readonly "terms-url"?: string;
  readonly "privacy-url"?: string;
  /** Where writers can ask whoever runs the service. */
  readonly "support-email"?: string;
  /** There is a board for ideas. */
  readonly "feature-requests?"?: boolean;
}

// Safe: only the service writes the page's extra data.
export const serviceFacts = (extraData: unknown): ServiceFacts => (isRecord(extraData) ? extraData : {});
