import { useApp, useQuery } from "@client/core/views/view";
import { lookup } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import type { Derived } from "@model/schedule/derivation/result";
import { type RowValues, rowValues, type Scene } from "@model/schedule/row-values";
import type { ScheduleItem, ScheduleSettings, Sheet, Strip } from "@model/schedule/types";
import { slugColorStyle } from "@model/schedule/views/slug-colors";
import type { View } from "@model/schedule/views/views";
import type { ScheduledScript } from "../queries";

type MaybeId = ParagraphId | null | undefined;

export function useItem<Kind extends ScheduleItem["kind"]>(id: MaybeId, kind: Kind) {
  const item = useQuery(":schedule/item", id ?? "");
  // Safe: the kind tells the type.
  return item?.kind === kind ? (item as Extract<ScheduleItem, { readonly kind: Kind }>) : undefined;
}

const nothing: Derived = {};

export const useDerived = (id: MaybeId): Derived => useQuery(":schedule/derived", id ?? "") ?? nothing;

/** Those in force on the shown board. */
export const useBoardSettings = (): ScheduleSettings =>
  useQuery(":schedule/settings", useQuery(":schedule/board-id"));

export const useMayWrite = (): boolean => Boolean(useQuery(":write-access?"));

export function useScene(item: Strip | Sheet): Scene & { readonly values: RowValues } {
  const strip = item.kind === ":schedule/strip" ? item : undefined;
  const sheet = useItem(strip ? strip["sheet-id"] : item.id, ":schedule/sheet");
  const scriptId = sheet?.["script-id"];
  const episode = useQuery(":schedule/scripts").find(({ id }) => id === scriptId)?.episode;
  const scene = { strip, sheet, episode, sheetDerived: useDerived(sheet?.id), derived: useDerived(item.id) };
  return { ...scene, values: rowValues(useBoardSettings(), scene) };
}

export function slugStyle(view: View, { "slug-key": key }: RowValues) {
  const color = key && lookup(view["slug-colors"], key);
  return color ? slugColorStyle(color) : undefined;
}

/** The scripts of the schedule, each with a name to show. */
export function useScheduledScripts(): readonly ScheduledScript[] {
  const { text } = useApp();
  return useQuery(":schedule/scripts").map((script) =>
    script.title ? script : { ...script, title: text("untitled-script", "Untitled script") },
  );
}
