/*
 * Answers a query for one report on the episodes of a project, limited to the scripts in whose
 * drafts the account has a role. It settles access to the project, picks and sorts the scripts,
 * encodes them one after another, and leaves the analysis to a job with limits of its own.
 */
import { heavyJob } from "@engines/jobs/heavy-job";
import { compareNames, dict } from "@model/data";
import { projectFor } from "@service/desk/projects";
import { encodeInTurns } from "@service/in-turns";
import { bibleFor } from "@service/outline/season-cards";
import { serveQuery } from "@service/requests/registry";
import { pageSettingsOf, type Script } from "@service/scripts/records";
import { draftRole } from "@service/sharing/access";
import type job from "./series-report.job";
import type { Episode } from "./series-report.job";

/**
 * The job's module is imported for its types only; this path names the code to run.
 */
const reportOfSeries = heavyJob<typeof job>("service/production/series-report", {
  seconds: 60,
  megabytes: 1024,
});

/**
 * A missing, unreadable or zero number puts an episode last: 2, 10, then those without one, which
 * the sort orders by title.
 */
const episodeOf = ({ info }: Script): number => Number(info["episode"]) || Number.MAX_SAFE_INTEGER;

serveQuery(":reports/bible", async (request, projectId) => {
  const { store, account, documents } = request;
  const id = String(projectId);
  // Who has the season outline without its project sees the episodes, each by their own rights.
  const project = bibleFor(request, account.id, undefined, id)
    ? { id }
    : projectFor(request, account.id, id, "readonly");
  const isEpisode = (script: Script) => {
    const draft = store.get(":drafts", script["master-id"]);
    const isScript =
      !script["deleted-at"] && !script["archived?"] && !script.info["bible?"] && !script.info["schedule?"];
    return isScript && draft && draftRole(store, account.id, draft, script);
  };
  const scripts = store
    .find(":scripts", "project-id", project.id)
    .filter(isEpisode)
    .sort((a, b) => episodeOf(a) - episodeOf(b) || compareNames(a.title, b.title));
  const episodes: Episode[] = [];
  for (const script of scripts) {
    const { title, "master-id": id } = script;
    // Here `id` is the draft's, no longer the project's. The draft is loaded before its head is
    // read.
    await documents.load(id, account.id);
    const encoded = await encodeInTurns(documents.head(id).document);
    episodes.push({ title, encoded, pages: pageSettingsOf(script) });
  }
  return dict([[[":reports/bible", project.id], await reportOfSeries(episodes, account.id)]]);
});
