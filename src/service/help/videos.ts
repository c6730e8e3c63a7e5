/*
 * Offers the videos of one configured folder: their names as a fact for clients, their bytes by
 * name, and a page with a player. All three go through the same listing of the folder, so a file
 * that isn't listed can't be reached by either route.
 */
import { readdirSync } from "node:fs";
import { join } from "node:path";
import { escapeHtml } from "@service/accounts/sheet-page";
import { log } from "@service/log";
import { tellFacts } from "@service/requests/facts";
import { mediaAnswer } from "@service/requests/media";
import { serveRoute } from "@service/requests/registry";
import { notFound } from "@service/requests/request-checks";
import type { Settings } from "@service/settings";

/**
 * The keys have to be the same endings that the pattern in videosIn lets through, since the type
 * is looked up by them.
 */
const types = { mp4: "video/mp4", webm: "video/webm" } as const;

type VideoFile = { readonly name: string; readonly path: string; readonly type: string };

/** Read anew each time, so that a file can be added while the service runs. */
function videosIn({ helpVideoDir: folder }: Settings): readonly VideoFile[] {
  if (!folder) return [];
  try {
    return readdirSync(folder).flatMap((file) => {
      // "basics.webm" gives the name "basics" and the type video/webm. A file with a capital, a
      // space or another ending doesn't match and is left out.
      const [, name, ending] = /^([a-z0-9-]+)\.(mp4|webm)$/.exec(file) ?? [];
      return name ? [{ name, path: join(folder, file), type: types[ending as keyof typeof types] }] : [];
    });
  } catch (error) {
    // A folder that can't be read counts as empty, so clients see no videos and the operator finds
    // the reason in the log.
    log.error(`HELP_VIDEO_DIR can't be read: ${folder}`, error);
    return [];
  }
}

tellFacts(({ settings }) => ({ "help-videos": videosIn(settings).map(({ name }) => name) }));

// Only a name from the list leads to a file.
const videoNamed = (settings: Settings, name: string | null | undefined): VideoFile => {
  // If there is both an mp4 and a webm of one name, the first in the listing is sent.
  const video = videosIn(settings).find((each) => each.name === name);
  if (!video) throw notFound();
  return video;
};

serveRoute("GET /help-videos/:name", (request) => {
  const video = videoNamed(request.settings, request.named["name"]);
  return mediaAnswer(request, video.path, { "content-type": video.type });
});

/** What the desktop app shows in a window of its own. */
serveRoute("GET /vimeo.html", ({ query, settings }) => {
  // The name comes from the list and has only small letters, digits and hyphens, so it can stand
  // in the attribute unescaped. The title comes from the address and can't.
  const { name } = videoNamed(settings, query.get("video_id"));
  const title = escapeHtml(query.get("title") || "Loading video...");
  return {
    page: `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<title>${title}</title>
<style>body { margin: 0; padding: 1rem; background: #000 } video { width: 100%; aspect-ratio: 16 / 9 }</style>
<video id="vimeo_player" src="/help-videos/${name}" controls autoplay></video>`,
  };
});
