// The storylines, characters and locations of a season are in its outline. The beats of its scripts name them.

import type { Document, Paragraph } from "@model/document/paragraph";
import { cardPath, elementLists } from "@model/outline/cards";
import { lookOf, seasonCardsIn } from "@model/outline/with-series";
import type { Script } from "@service/scripts/records";
import { draftRole } from "@service/sharing/access";
import type { Service } from "@service/start";
import { changeOutline, outlineOf } from "./drafts";

export function mayRead({ store }: Service, accountId: string, script: Script): boolean {
  const draft = store.get(":drafts", script["master-id"]);
  return (
    draft !== undefined && !script["deleted-at"] && draftRole(store, accountId, draft, script) !== undefined
  );
}

/** The season outline of a script's project. Nothing for whoever may not read it, and for that outline itself. */
export function bibleFor(
  service: Service,
  accountId: string,
  scriptId: string | undefined,
  projectId: string | null | undefined,
): Script | undefined {
  const { store } = service;
  const found = store.get(":scripts", store.get(":projects", projectId)?.["bible-id"]);
  const isShared = found && found.id !== scriptId && found["project-id"] === projectId;
  return isShared && mayRead(service, accountId, found) ? found : undefined;
}

/** Those that the script's own document lacks. */
export function seasonCards(service: Service, bible: Script, document: Document): readonly Paragraph[] {
  const season = outlineOf(service, bible["master-id"]).document;
  return season ? seasonCardsIn(document, season) : [];
}

type Move = {
  readonly scriptId: string;
  readonly from: string | null | undefined;
  readonly to?: string | null | undefined;
  readonly accountId: string;
};

/** Outside of the series its beats would name nothing. */
export function takeCardsAlong(service: Service, { scriptId, from, to, accountId }: Move): void {
  const bible = from === to ? undefined : bibleFor(service, accountId, scriptId, from);
  if (!bible) return;
  const { store, documents } = service;
  for (const draft of store.find(":drafts", "script-id", scriptId)) {
    if (draft["merged-at"]) continue;
    const cards = seasonCards(service, bible, documents.head(draft.id).document);
    const ops = Object.keys(elementLists).flatMap((kind) => {
      const paragraphs = cards.filter((card) => card.kind === kind).map(lookOf);
      return paragraphs.length > 0
        ? [[":insert-paragraphs-after", { path: cardPath(paragraphs[0]!), paragraphs }] as const]
        : [];
    });
    changeOutline(service, accountId, draft.id, ops);
  }
}
