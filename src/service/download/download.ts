/*
 * Answers requests for the desktop app with a redirect to its builds, or with a sheet when there
 * is nothing to redirect to. One handler serves both routes, the second of which names a build in
 * its path. The download address comes from the settings.
 */
import { appName } from "@model/product/build";
import type { Text } from "@model/texts/texts";
import { sheetFor, sheetMessage } from "@service/accounts/sheet-page";
import { tellFacts } from "@service/requests/facts";
import { type HttpAnswer, type HttpRequest, serveRoute } from "@service/requests/registry";

const builds = ["win", "mac", "mac-arm64"];

tellFacts(({ settings }) => ({ "download?": settings.downloadUrl !== undefined }));

const withoutBuilds = (text: Text): string =>
  sheetMessage(
    text("download/on-desktop", "%1 on your desktop", [appName]),
    text(
      "download/no-installer",
      "This service has no installer to offer. On a computer that has the source, “npm run desktop” starts the app.",
    ),
  );

const unknownBuild = (text: Text): string =>
  sheetMessage(
    text("download/no-such-build", "There is no such build"),
    text("download/builds", "The app is there for Windows, and for Macs with either kind of processor."),
    { label: text("download/all", "All downloads"), href: "/download" },
  );

async function download(request: HttpRequest): Promise<HttpAnswer> {
  const { downloadUrl } = request.settings;
  const { build } = request.named;
  // Comes before the check of the build, so without a download address even an unknown build gets
  // this sheet.
  if (!downloadUrl) return { page: await sheetFor(request, request.visitor, withoutBuilds) };
  // Only a listed name gets into the location: “mac” leads to the download address plus “/mac”,
  // “linux” to the 404 sheet.
  if (build && !builds.includes(build))
    return { status: 404, page: await sheetFor(request, request.visitor, unknownBuild) };
  return { status: 302, headers: { location: build ? `${downloadUrl}/${build}` : downloadUrl } };
}

serveRoute("GET /download", download, { "any-session?": true });
serveRoute("GET /download/:build", download, { "any-session?": true });
