const MOST_MINUTES = 300;

function gapLabel(previous: Date | undefined, time: Date | undefined, timeText: (time: Date) => string) {
  if (!time) return null;
  const seconds = previous ? Math.floor(Math.abs(time.getTime() - previous.getTime()) / 1000) : Infinity;
  const minutes = Math.floor(seconds / 60);
  if (minutes > MOST_MINUTES) return timeText(time);
  return minutes > 0 ? `${minutes + (seconds % 60 > 30 ? 1 : 0)}min` : `${Math.max(1, seconds)}sec`;
}

/** Each entry of a change log with the time since the one before it, or its own time after a long pause. */
export function annotateChangeGaps<Entry extends { readonly "inserted-at"?: Date }>(
  entries: readonly Entry[],
  timeText: (time: Date) => string,
): readonly (Entry & { readonly "gap-label": string | null })[] {
  let previous: Date | undefined;
  return entries.map((entry) => {
    const label = gapLabel(previous, entry["inserted-at"], timeText);
    previous = entry["inserted-at"] ?? previous;
    return { ...entry, "gap-label": label };
  });
}

export type RevisionSummary = {
  readonly "deleted-sluglines"?: readonly string[];
  readonly "revised-characters"?: readonly string[];
  readonly "edited-sluglines"?: readonly string[];
};

/** What a revision changed, for those who get its pages; null for nothing. */
export function revisionSummaryText(summary: RevisionSummary): string | null {
  const section = (heading: string, items: readonly string[] = []) =>
    items.length > 0 ? [`${heading}\n\n${items.map((item) => `- ${item}`).join("\n")}`] : [];
  const sections = [
    ...section("The following sluglines were deleted:", summary["deleted-sluglines"]),
    ...section("The following characters' dialogue was revised:", summary["revised-characters"]),
    ...section("The following scenes were revised:", summary["edited-sluglines"]),
  ];
  return sections.join("\n\n") || null;
}
