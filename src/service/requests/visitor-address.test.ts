/*
 * Shows by example under which address a request is counted: the last one on its way that is no
 * trusted proxy, with IPv6 shortened to its /64 network.
 */
import { expect, test } from "vitest";
import { visitorAddress } from "./visitor-address";

test.each([
  ["a stranger's header counts for nothing", "203.0.113.9", "198.51.100.1", "203.0.113.9"],
  ["a proxy names the visitor", "::ffff:127.0.0.1", "203.0.113.9", "203.0.113.9"],
  ["so do two in a row", "127.0.0.1", "203.0.113.9, 10.0.0.2", "203.0.113.9"],
  ["what the visitor put in front is passed over", "127.0.0.1", "1.2.3.4, 203.0.113.9", "203.0.113.9"],
  ["an IPv6 line is one visitor", "2001:DB8::1:2:3:4:5", undefined, "2001:db8:0:1::/64"],
  ["whatever address it takes", "127.0.0.1", "2001:db8:0:1::9", "2001:db8:0:1::/64"],
  ["on the own network, too", "fe80::1%eth0", undefined, "fe80:0:0:0::/64"],
  ["without a header the proxy itself asks", "127.0.0.1", undefined, "127.0.0.1"],
])("%s", (_, peer, header, visitor) => {
  expect(visitorAddress(peer, header, ["127.0.0.1", "10.0.0.2"])).toBe(visitor);
});
