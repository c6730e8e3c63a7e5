/** The error with its causes, but without the values that came with it: they hold what people wrote. */
function reasonOf(error: unknown): string {
  if (!(error instanceof Error)) return String(error);
  return (error.stack ?? error.message) + (error.cause ? `\nbecause of ${reasonOf(error.cause)}` : "");
}

/** Lines for whoever runs the service. Never hand it tokens, passwords, codes or what people wrote. */
export const log = {
  info: (message: string): void => console.log(message),
  error: (message: string, error?: unknown): void =>
    console.error(error === undefined ? message : `${message}: ${reasonOf(error)}`),
};
