/** A socket that listens for both kinds gives IPv4 addresses in the form of IPv6. */
const plain = (address: string): string => address.trim().replace(/^::ffff:(?=\d+\.)/i, "");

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
  return way.findLast((address) => !trustedProxies.includes(address)) ?? way[0]!;
}
