import { isDevelopment } from "@model/product/build";

type Write = (namespace: string, ...items: readonly unknown[]) => void;

const to =
  (level: "debug" | "info" | "warn" | "error"): Write =>
  (namespace, ...items) =>
    console[level](`[${namespace}]`, ...items);

/** The page's console, with the part of the client that speaks. Never hand it passwords, tokens or texts of writers. */
export const log: Readonly<Record<"debug" | "info" | "warn" | "error", Write>> = {
  debug: isDevelopment ? to("debug") : () => {},
  info: to("info"),
  warn: to("warn"),
  error: to("error"),
};
