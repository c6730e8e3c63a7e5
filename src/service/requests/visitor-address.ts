import { isIPv6 } from "node:net";

/** A socket that listens for both kinds gives IPv4 addresses in the form of IPv6. */
const plain = (address: string): string => address.trim().replace(/^::ffff:(?=\d+\.)/i, "");

const groupsOf = (part: string): readonly string[] => part.split(":").filter(Boolean);

/** Whoever has one IPv6 address has its whole network, which the first half names. */
function networkOf(address: string): string {
  if (!isIPv6(address)) return address;
  const { hostname } = new URL(`http://[${address.replace(/%.*/, "")}]`);
  const [start = [], end = []] = hostname.slice(1, -1).split("::").map(groupsOf);
  const zeros = Array.from({ length: 8 - start.length - end.length }, () => "0");
  return `${[...start, ...zeros, ...end].slice(0, 4).join(":")}::/64`;
}

/**
 * Who sent a request, for the limits. Each proxy appends the address that it was called from to
 * "X-Forwarded-For"; what stands before the last stranger's address is that stranger's own claim.
 */
export function visitorAddress(
  peer: string,
  forwardedFor: string | undefined,
  trustedProxies: readonly string[],
): string {
  const way = [...(forwardedFor?.split(",") ?? []), peer].map(plain);
  return networkOf(way.findLast((address) => !trustedProxies.includes(address)) ?? way[0]!);
}
