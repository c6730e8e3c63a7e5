// Addresses come from users, and the service stands inside a network that they must not reach through it.
import { lookup } from "node:dns/promises";
import { get as httpGet, type IncomingMessage } from "node:http";
import { get as httpsGet } from "node:https";
import { BlockList, isIPv6 } from "node:net";

const MOST_REDIRECTS = 4;

function subnets(...ranges: readonly string[]): BlockList {
  const list = new BlockList();
  for (const range of ranges) {
    const [start = "", bits] = range.split("/");
    list.addSubnet(start, Number(bits), isIPv6(start) ? "ipv6" : "ipv4");
  }
  return list;
}

const reservedV4 = subnets(
  "0.0.0.0/8",
  "10.0.0.0/8",
  "100.64.0.0/10",
  "127.0.0.0/8",
  "169.254.0.0/16",
  "172.16.0.0/12",
  "192.0.0.0/24",
  "192.0.2.0/24",
  "192.168.0.0/16",
  "198.18.0.0/15",
  "198.51.100.0/24",
  "203.0.113.0/24",
  "224.0.0.0/3",
);
const globalV6 = subnets("2000::/3");
/** Among them the tunnels, whose addresses can stand for any of the older kind. */
const reservedV6 = subnets("2001::/23", "2001:db8::/32", "2002::/16");

export const isPublicAddress = (address: string): boolean =>
  isIPv6(address)
    ? globalV6.check(address, "ipv6") && !reservedV6.check(address, "ipv6")
    : !reservedV4.check(address, "ipv4");

type FetchLimits = {
  readonly mostBytes: number;
  readonly signal: AbortSignal;
  /** Addresses that may be reached although they aren't public. */
  readonly exceptions: readonly string[];
};

async function request(url: URL, { signal, exceptions }: FetchLimits): Promise<IncomingMessage> {
  const get = url.protocol === "https:" ? httpsGet : url.protocol === "http:" ? httpGet : undefined;
  if (!get) throw new Error("Not a web address");
  const found = await lookup(url.hostname.replace(/^\[|\]$/g, ""), { all: true });
  const [first] = found;
  if (!first || !found.every(({ address }) => isPublicAddress(address) || exceptions.includes(address)))
    throw new Error("Not a public address");
  return new Promise((resolve, reject) => {
    get(
      url,
      {
        signal,
        agent: false,
        headers: { "user-agent": "Mozilla/5.0 (compatible)" },
        // To the addresses that were checked: asked again, the name could lead elsewhere.
        lookup: (_, { all }, done) => (all ? done(null, found) : done(null, first.address, first.family)),
      },
      resolve,
    ).on("error", reject);
  });
}

type PublicPage = {
  readonly content: Buffer;
  /** Where the redirects have led. */
  readonly address: string;
  readonly type: string | undefined;
  readonly charset: string | undefined;
};

export const fetchPublic = async (address: string, limits: FetchLimits): Promise<Buffer> =>
  (await fetchPublicPage(address, limits)).content;

/** What an address of the public web holds. Fails for every other address, also at the end of a redirect. */
export async function fetchPublicPage(address: string, limits: FetchLimits): Promise<PublicPage> {
  let url = new URL(address);
  for (let redirects = 0; redirects <= MOST_REDIRECTS; redirects++) {
    limits.signal.throwIfAborted();
    const answer = await request(url, limits);
    const { statusCode: status = 0, headers } = answer;
    if (status === 200) {
      const told = headers["content-type"]?.toLowerCase() ?? "";
      const [type, charset] = [/^[^;\s]+/.exec(told)?.[0], /charset="?([\w-]+)/.exec(told)?.[1]];
      return { content: await bodyOf(answer, limits.mostBytes), address: url.href, type, charset };
    }
    answer.destroy();
    if (status < 300 || status >= 400 || !headers.location) throw new Error(`Answered with ${status}`);
    url = new URL(headers.location, url);
  }
  throw new Error("Too many redirects");
}

async function bodyOf(answer: AsyncIterable<Buffer>, mostBytes: number): Promise<Buffer> {
  const chunks: Buffer[] = [];
  let bytes = 0;
  for await (const chunk of answer) {
    bytes += chunk.length;
    if (bytes > mostBytes) throw new Error("Too large");
    chunks.push(chunk);
  }
  return Buffer.concat(chunks);
}
