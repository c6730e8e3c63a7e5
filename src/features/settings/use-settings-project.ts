import { useQuery } from "@client/core/views/view";
import { useAnswers } from "@client/ui/use-answers";
import type { LoadedProject } from "@features/desk/projects/project-records";

/** The project that the settings are about, once its record is there. */
export function useSettingsProject(): LoadedProject | undefined {
  const id = useQuery(":settings-menu/project-id");
  const [project] = useAnswers(":projects", id ? [id] : []);
  // Safe: a record with an id is whole.
  return project?.id ? (project as LoadedProject) : undefined;
}
