const schemes = new Set(["http:", "https:", "mailto:", "kestrane:", "plumetta:"]);

/** The address to open for a link, or nothing: one from pasted text or a co-writer may be a script. */
export function safeLink(target: unknown): string | undefined {
  if (typeof target !== "string") return undefined;
  const text = target.trim();
  // People leave out the scheme of "example.com/page".
  const address = /^[\w-]+(\.[\w-]+)+(:\d+)?([/?#]|$)/.test(text) ? `https://${text}` : text;
  return URL.canParse(address) && schemes.has(new URL(address).protocol) ? address : undefined;
}
