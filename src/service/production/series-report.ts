import { heavyJob } from "@engines/jobs/heavy-job";
import { compareNames, dict } from "@model/data";
import { projectFor } from "@service/desk/projects";
import { encodeInTurns } from "@service/in-turns";
import { serveQuery } from "@service/requests/registry";
import type { Script } from "@service/scripts/records";
import { draftRole } from "@service/sharing/access";
import type job from "./series-report.job";

const reportOfSeries = heavyJob<typeof job>("service/production/series-report", {
  seconds: 60,
  megabytes: 1024,
});

const episodeOf = ({ info }: Script): number => Number(info["episode"]) || Number.MAX_SAFE_INTEGER;

serveQuery(":reports/bible", async (request, projectId) => {
  const { store, account, documents } = request;
  const project = projectFor(request, account.id, String(projectId), "readonly");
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
  const episodes: { readonly title: string; readonly encoded: string }[] = [];
  for (const { title, "master-id": id } of scripts) {
    await documents.load(id, account.id);
    episodes.push({ title, encoded: await encodeInTurns(documents.head(id).document) });
  }
  return dict([[[":reports/bible", project.id], await reportOfSeries(episodes, account.id)]]);
});
