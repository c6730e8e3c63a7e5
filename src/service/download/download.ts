import { appName } from "@model/product/build";
import { sheetMessage, sheetPage } from "@service/accounts/sheet-page";
import { tellFacts } from "@service/requests/facts";
import { type HttpAnswer, type HttpRequest, serveRoute } from "@service/requests/registry";

const builds = ["win", "mac", "mac-arm64"];

tellFacts(({ settings }) => ({ "download?": settings.downloadUrl !== undefined }));

const withoutBuilds = sheetMessage(
  `${appName} on your desktop`,
  "This service has no installer to offer. On a computer that has the source, “npm run desktop” starts the app.",
);

const unknownBuild = sheetMessage(
  "There is no such build",
  "The app is there for Windows, and for Macs with either kind of processor.",
  { label: "All downloads", href: "/download" },
);

async function download({ settings, named: { build } }: HttpRequest): Promise<HttpAnswer> {
  const { downloadUrl } = settings;
  if (!downloadUrl) return { page: await sheetPage(settings, withoutBuilds) };
  if (build && !builds.includes(build)) return { status: 404, page: await sheetPage(settings, unknownBuild) };
  return { status: 302, headers: { location: build ? `${downloadUrl}/${build}` : downloadUrl } };
}

serveRoute("GET /download", download, { "any-session?": true });
serveRoute("GET /download/:build", download, { "any-session?": true });
