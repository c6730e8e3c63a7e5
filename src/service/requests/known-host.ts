import { isIP } from "node:net";
import type { Settings } from "@service/settings";

const nameIn = (address: string): string =>
  URL.canParse(address) ? new URL(address).hostname.replace(/^\[|\]$/g, "") : "";

/**
 * Whether a service for its own machine is asked under a name of that machine. A web page can let its own name lead
 * there, and would then be taken for a page of the service. Behind a proxy or in a network the names are others' matter.
 */
export function isKnownHost(
  { host, publicUrl, trustedProxies }: Pick<Settings, "host" | "publicUrl" | "trustedProxies">,
  asked: string | undefined,
): boolean {
  if (!/^(127\.|::1$|localhost$)/.test(host) || trustedProxies.length > 0) return true;
  const name = nameIn(`http://${asked}`);
  return (
    isIP(name) > 0 ||
    !name.includes(".") ||
    name.endsWith(".localhost") ||
    (publicUrl !== undefined && name === nameIn(publicUrl))
  );
}
