import { tellFacts } from "@service/requests/facts";
import { type HttpAnswer, type HttpRequest, serveRoute } from "@service/requests/registry";

const builds = ["win", "mac", "mac-arm64"];

tellFacts(({ settings }) => ({ "download?": settings.downloadUrl !== undefined }));

function download({ settings: { downloadUrl }, named: { build } }: HttpRequest): HttpAnswer {
  if (!downloadUrl || (build && !builds.includes(build)))
    return { status: 404, page: "<!doctype html><p>This service offers no app to download.</p>" };
  return { status: 302, headers: { location: build ? `${downloadUrl}/${build}` : downloadUrl } };
}

serveRoute("GET /download", download);
serveRoute("GET /download/:build", download);
