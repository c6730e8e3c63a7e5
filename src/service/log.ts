/** Lines for whoever runs the service. Never hand it tokens, passwords, codes or what people wrote. */
export const log = {
  info: (message: string): void => console.log(message),
  error: (message: string, error?: unknown): void =>
    error === undefined ? console.error(message) : console.error(message, error),
};
