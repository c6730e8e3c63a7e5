import { clockText } from "@model/document/dates";
import type { ComplexityFactor, ComplexityScore, ScheduleSettings } from "./types";
import { complexityFactors, minutesPerPage } from "./values";

const sceneFlagLabels: Readonly<Record<ComplexityFactor, string>> = {
  ext: "External scene",
  night: "Night scene",
  cast: "Large cast (5+ people)",
  extra: "Background extras",
  fx: "Special effects",
  stunt: "Stunt work",
};

export function estimatedTimeBreakdown(settings: ScheduleSettings, score: ComplexityScore) {
  const baseMinutes = (score.pages ?? 0) * minutesPerPage(settings);
  return {
    "base-hours-rate": clockText(minutesPerPage(settings)),
    "base-minutes": baseMinutes,
    multipliers: complexityFactors.flatMap((factor) => {
      const value = score[factor] ?? 0;
      const description = sceneFlagLabels[factor];
      return value > 0 ? [{ key: `:${factor}`, value, description, minutes: baseMinutes * value }] : [];
    }),
  };
}
