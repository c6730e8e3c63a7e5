import { continueHosts, siteAddress } from "@model/product/build";

/** The decoded text; as it is where it holds half an escape, as in "100%". */
export function decodedUri(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}

/** The address with the parameters after those that it has already. */
export function urlWithQuery(url: string, params: Iterable<readonly [string, unknown]>): string {
  const [, address = "", fragment = ""] = /^([^#]*)(.*)$/s.exec(url) ?? [];
  const query = new URLSearchParams(Array.from(params, ([name, value]) => [name, String(value)])).toString();
  if (!query) return url;
  const joint = !address.includes("?") ? "?" : /[?&]$/.test(address) ? "" : "&";
  return address + joint + query + fragment;
}

/**
 * Where the page's address asks to go on after a login. Anybody can write such an address, so only pages of the
 * service, the website and the hosts of the build's setting count.
 */
export function continueAt(location: { readonly href: string }, serviceHost: string): string | undefined {
  const page = new URL(location.href);
  const wanted = page.searchParams.get("continue_at");
  if (!wanted || !URL.canParse(wanted, page)) return undefined;
  const target = new URL(wanted, page);
  const hosts = [page.host, serviceHost, new URL(siteAddress).host, ...continueHosts];
  const isWeb = target.protocol === "https:" || target.protocol === "http:";
  return isWeb && hosts.includes(target.host) ? target.href : undefined;
}
