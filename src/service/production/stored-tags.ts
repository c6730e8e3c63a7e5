import type { ProjectProduction } from "@model/production/types";
import type { Store } from "@service/storage/store";

/** Safe: only `tags.ts` writes this key of a project's info. */
export const projectProduction = (store: Store, projectId: string | null | undefined) =>
  store.get(":projects", projectId)?.info["production"] as ProjectProduction | undefined;
