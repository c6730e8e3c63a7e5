// The help centre as plain pages, which anybody can read and search engines find.
import { helpPath } from "@model/help/articles";
import { appName } from "@model/product/build";
import { takeToken } from "@service/accounts/sessions";
import { escapeHtml } from "@service/accounts/sheet-page";
import { redirectTo } from "@service/requests/answers";
import { tellFacts } from "@service/requests/facts";
import { servePublicAction, serveRoute } from "@service/requests/registry";
import { styleSheetLinks } from "@service/requests/static-files";
import type { Settings } from "@service/settings";
import { type Article, articles } from "./articles";
import styles from "./help.css?inline";

/**
 * Only the title is escaped here. The content goes in as it is, so whoever calls this has to
 * escape the text in it. The small script sets the dark class before the content is parsed, so
 * that the page needn't change its colours after it is shown.
 */
async function helpPage({ clientDir, flavour }: Settings, title: string, content: string): Promise<string> {
  return `<!doctype html>
<html lang="en" class="${flavour === "plumetta" ? "plumetta" : ""}">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${escapeHtml(title)} – ${appName}</title>
<link rel="icon" href="/img/logo.svg" type="image/svg+xml">
${await styleSheetLinks(clientDir)}
<style>${styles}</style>
<script>document.documentElement.classList.toggle("dark-mode", matchMedia("(prefers-color-scheme: dark)").matches)</script>
<div class="help-page">
  <header><a href="${helpPath()}"><img src="/img/logo.svg" width="28" height="28" alt="">${appName} help</a></header>
  <main>${content}</main>
</div>`;
}

/**
 * The title is escaped, but the name and the icon go into attributes unchanged and must not hold
 * quotes.
 */
const link = ({ name, icon, title }: Article): string =>
  `<li><a href="${helpPath(name)}"><svg aria-hidden="true"><use href="/img/icons.svg#outline--${icon}"/></svg>${escapeHtml(title)}</a></li>`;

serveRoute("GET /help", async ({ settings }) => {
  if (settings.helpUrl) return redirectTo(settings.helpUrl);
  const list = `<h1>All guides</h1><ul class="help-list">${articles().map(link).join("")}</ul>`;
  return { page: await helpPage(settings, "Help", list) };
});

serveRoute("GET /help/:name", async ({ settings, named }) => {
  // The name is looked up before the redirect, so an unknown one gets a 404 here even when an
  // outside site is set, and only names of articles are put into its address.
  const article = articles().find(({ name }) => name === named["name"]);
  if (!article) {
    const content = `<h1>There is no such guide</h1><p><a href="${helpPath()}">See all guides</a></p>`;
    return { status: 404, page: await helpPage(settings, "Help", content) };
  }
  if (settings.helpUrl) return redirectTo(`${settings.helpUrl}/${article.name}`);
  // The note is added only where a shortcut such as "Ctrl+B" occurs in the article.
  const macKeys = article.html.includes("Ctrl+") ? "<p>On a Mac, press ⌘ for Ctrl and ⌥ for Alt.</p>" : "";
  const back = `<footer>${macKeys}<a href="${helpPath()}">All guides</a></footer>`;
  const title = `<h1>${escapeHtml(article.title)}</h1>`;
  return { page: await helpPage(settings, article.title, title + article.html + back) };
});

// The links are absolute in both cases: below the outside site if one is set, otherwise below the
// address of the service.
servePublicAction(":support/knowledge-base", ({ url, settings }) => ({
  then: {
    articles: articles().map(({ name, title, icon, description }) => ({
      title,
      icon,
      description,
      href: settings.helpUrl ? `${settings.helpUrl}/${name}` : url + helpPath(name),
    })),
  },
}));

// Clients learn whether there is a board, not where it is.
tellFacts(({ settings }) => ({ "feature-requests?": settings.featureRequestsUrl !== undefined }));

serveRoute("GET /feature_requests", ({ settings, store, query }) => {
  // The token is taken before the setting is looked at, so it is spent even if there is no board
  // to go to.
  const isKnown = takeToken(store, query.get("login-token"), ":login") !== undefined;
  return redirectTo(isKnown && settings.featureRequestsUrl ? settings.featureRequestsUrl : "/");
});
