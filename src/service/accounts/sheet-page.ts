import { appName } from "@model/product/build";
import type { Text } from "@model/texts/texts";
import type { HttpRequest } from "@service/requests/registry";
import { styleSheetLinks } from "@service/requests/static-files";
import type { Settings } from "@service/settings";
import { firstSettings, languageOf, textFor } from "./language";
import type { Account } from "./records";

/** A page of the service that looks like the client's account screens. The content is HTML as it stands. */
const sheetPage = async (
  { clientDir, flavour }: Settings,
  content: string,
  language = "en",
): Promise<string> => `<!doctype html>
<html lang="${language}" class="${flavour === "plumetta" ? "plumetta" : ""}">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<meta name="referrer" content="no-referrer">
<title>${appName}</title>
<link rel="icon" href="/img/logo.svg" type="image/svg+xml">
${await styleSheetLinks(clientDir)}
<script>document.documentElement.classList.toggle("dark-mode", matchMedia("(prefers-color-scheme: dark)").matches)</script>
<div class="sign-in-frame" style="height: 100dvh">
  <header class="sign-in-top"><img src="/img/logo.svg" width="36" height="36" alt="${appName}"></header>
  <main class="sign-in-body"><div class="sign-in-stack"><div class="sign-in-sheet">${content}</div></div></main>
</div>`;

/** In the account's language; without one, in that of the browser. */
export function sheetFor(
  request: HttpRequest,
  account: Account | null | undefined,
  contentIn: (text: Text) => string,
): Promise<string> {
  const reader = account ?? { settings: firstSettings(request) };
  return sheetPage(request.settings, contentIn(textFor(reader)), languageOf(reader));
}

export const escapeHtml = (text: string): string =>
  text.replace(/[&<>"']/g, (sign) => `&#${sign.charCodeAt(0)};`);

export const sheetButtonClass = "button primary-button sign-in-button w-100 f6";

type Link = { readonly label: string; readonly href: string };

export const toDesk = (text: Text): Link => ({ label: text("nav/go-to-desk", "Go to Desk"), href: "/desk" });

/** The content of a sheet that only says something, and perhaps leads on. All of it is taken as text. */
export const sheetMessage = (title: string, message: string, link?: Link): string =>
  `<hgroup><h1>${escapeHtml(title)}</h1><p>${escapeHtml(message)}</p></hgroup>` +
  (link
    ? `<a class="${sheetButtonClass}" href="${escapeHtml(link.href)}">${escapeHtml(link.label)}</a>`
    : "");
