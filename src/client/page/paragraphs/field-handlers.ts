import { fieldPasteHandler } from "@client/clipboard/clipboard-listeners";
import { useApp, useQuery } from "@client/core/views/view";
import { noteRefKey } from "@client/richtext/editor/input-handlers";
import type { FieldProps } from "@client/richtext/field-props";
import { paragraphKeyHandler } from "@client/richtext/keys/paragraph-key-handler";
import { fieldSelectionHandler, wideningEvent } from "@client/selection/field-selection";
import type { KeyContext } from "@model/document/keys/paragraph-keys";
import type { OrderPath, Paragraph } from "@model/document/paragraph";
import { nameOfBeat } from "@model/document/paragraph-text";

type Handlers = Pick<FieldProps, "onKey" | "onSelection" | "onPaste">;

/** What connects the editor of a paragraph's field to the paragraphs around it. */
export function useFieldHandlers(
  orderPath: OrderPath,
  paragraph: Paragraph,
  field: KeyContext["field"],
): Handlers {
  const app = useApp();
  const { dispatch } = app;
  const { isDocument, isTouch, format } = useQuery(":page/surface");
  const autocompleter = useQuery(":autocompleter", paragraph.id);
  const isIos = useQuery(":system/ios?");
  const beat = useQuery(":paragraph-raw", paragraph["beat-id"] ?? "");
  const order = useQuery(":analysis/paragraph", paragraph.id)?.["list-order"];
  const isMerge = useQuery(":topic")?.[0] === ":merge";
  const excerptStart = useQuery(":edited-draft")?.info?.["excerpt-config"]?.["focus-paragraph-id"];
  const isInNote = useQuery(":paragraph/kind", orderPath[2]?.toString()) === ":document/note";
  const place = { "order-path": orderPath, "paragraph-id": paragraph.id, field };
  const onKey = paragraphKeyHandler(dispatch, {
    "order-path": orderPath,
    field,
    paragraph: { ...paragraph, autocompleter },
    "shown-name": isDocument && beat ? nameOfBeat(beat) : undefined,
    "plumetta?": isDocument,
    "ios?": isIos,
    "touch?": isTouch,
    language: format.language,
    "merge-view?": isMerge,
    "list-order": order,
    "excerpt-start-id": typeof excerptStart === "string" ? excerptStart : undefined,
  });
  const onSelection = fieldSelectionHandler(dispatch, place);
  // A translation can't gain paragraphs by a paste, and a selection over several would be one of the original.
  if (typeof field !== "string")
    return { onSelection, onKey: (chord, ...more) => /S-Arrow/.test(chord) || onKey(chord, ...more) };
  return {
    onKey(chord, ...more) {
      if (isInNote && field === ":content" && chord === "[")
        return noteRefKey(dispatch, more[1], paragraph.id);
      const widening = orderPath.at(-1) === ":paragraph-order" && wideningEvent(chord);
      if (widening) dispatch(widening);
      return !widening && onKey(chord, ...more);
    },
    onSelection,
    onPaste: fieldPasteHandler(app, place),
  };
}
