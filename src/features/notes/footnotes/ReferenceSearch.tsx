import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { useForm } from "@client/ui/forms";
import { useAnswers } from "@client/ui/use-answers";
import type { ParagraphId } from "@model/document/rich-text";
import { useMemo } from "react";
import { type Choice, noIds, Picker } from "../parts";
import { sourceChoices, workChoices } from "../zotero/choices";
import { useCitableSources } from "./citable-sources";

function Search({ footnoteId }: { readonly footnoteId: ParagraphId | undefined }) {
  const { dispatch, text } = useApp();
  const library = useQuery(":zotero/items");
  const citable = useCitableSources();
  const sources = useMemo(() => sourceChoices(library, citable), [library, citable]);
  const works = useMemo(() => workChoices(library), [library]);
  const annotations = useAnswers(":paragraph-raw", useQuery(":footnotes/ids") ?? noIds).flatMap(
    (footnote): Choice[] => {
      const label = footnote?.content?.t.trim();
      return footnote && label
        ? [{ id: footnote.id, label, words: label, "fuzzy/icon": ":format/footnote" }]
        : [];
    },
  );
  const shared = { maxResults: 10, onClose: () => dispatch(event(":footnotes/close-search")) };
  if (footnoteId)
    return (
      <Picker
        {...shared}
        items={[...sources, ...works]}
        placeholder={text("references/search", "Search references...")}
        onSelect={(choice) =>
          dispatch(
            sources.includes(choice)
              ? event(":sources/cite", { "source-id": choice.id, "footnote-id": footnoteId })
              : event(":references/add", { "footnote-id": footnoteId, "zotero-keys": [choice.id] }),
          )
        }
      />
    );
  const insert = (choice: Choice) =>
    sources.includes(choice)
      ? event(":sources/cite", { "source-id": choice.id })
      : event(
          ":footnotes/insert",
          annotations.includes(choice) ? { "footnote-id": choice.id } : { "zotero-keys": [choice.id] },
        );
  return (
    <Picker
      {...shared}
      items={[...annotations, ...sources, ...works]}
      placeholder={text("references/search-or-create", "Search references or create annotation...")}
      createNoun={text("references/annotation", "annotation")}
      onCreate={({ label }) => dispatch(event(":footnotes/insert", { content: label }))}
      onSelect={(choice) => dispatch(insert(choice))}
    />
  );
}

export function ReferenceSearch() {
  const search = useForm(":references/search");
  return search && <Search footnoteId={search["footnote-id"]} />;
}
