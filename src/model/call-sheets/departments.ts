import { lookup } from "@model/data";
import type { HoldsDocument } from "@model/document/paragraph";
import { scheduleResources } from "@model/schedule/document";
import type { Day } from "@model/schedule/types";

const LONGEST_KEY = 200;

/** People type these names, and a key that begins with a colon would be taken for a keyword. */
export const departmentKey = (name: string): string => name.replace(/^(?=[:\\])/, "\\").slice(0, LONGEST_KEY);

export const departmentOfKey = (key: string): string => key.replace(/^\\/, "");

export const departmentNote = (day: Day | undefined, name: string): string =>
  lookup(day?.["department-notes"], departmentKey(name)) ?? "";

export function crewDepartments(state: HoldsDocument): readonly string[] {
  const crew = scheduleResources(state).filter((resource) => resource["tag-kind"] === ":tag/crew");
  return [...new Set(crew.flatMap(({ department }) => department || []))];
}
