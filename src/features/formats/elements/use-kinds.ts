import { useApp, useQuery } from "@client/core/views/view";
import { kindLabel } from "@client/editing/toolbar/ElementChooser";
import { lookup } from "@model/data";
import type { ElementChoice } from "@model/document/element-kinds";

export type Kind = ElementChoice & {
  /** Never blank. */
  readonly name: string;
  readonly isCustom: boolean;
};

/** The kinds of the open document, with the keys that choose them. */
export function useKinds(): readonly Kind[] {
  const { text } = useApp();
  const custom = useQuery(":document/custom-elements");
  return useQuery(":element-choices", false).map((choice) => ({
    ...choice,
    name: kindLabel(text, choice),
    isCustom: lookup(custom, choice.kind) !== undefined,
  }));
}

/** The one whose format is edited. When a co-writer deletes it, the first takes its place. */
export function useEditedKind(): Kind | undefined {
  const current = useQuery(":doc-menu/current-kind");
  const kinds = useKinds();
  return kinds.find(({ kind }) => kind === current) ?? kinds[0];
}
