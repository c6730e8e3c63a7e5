import { isRemote, localOps, refuse, refuseEdits } from "@client/core/loop/guards";
import { shownTranslationId } from "@client/core/state/translation-mode";
import { type Keyword, lookup, setIn } from "@model/data";
import { emptyRichText } from "@model/document/rich-text";
import type { DocumentOperation } from "@model/operations/types";

const restrictedInTranslation: ReadonlySet<Keyword> = new Set([":paragraphs/move", ":merge", ":split"]);

/** A translation stands beside each paragraph, so a paragraph's text can't move into another one. */
refuseEdits(({ state, text, event: handled }, effects) => {
  const id = shownTranslationId(state);
  const operations = effects["document-ops"] || [];
  if (!id || operations.length === 0) return effects;
  // A line that a co-writer has taken away comes back with its translation.
  const local = localOps(effects).filter(([, params]) => !params["revived?"]);
  // Undo asks before it marks its operations. A line that was written here goes with its words.
  const isUndo = handled[0] === ":undo" || handled[0] === ":redo";
  if (
    local.some(
      (operation) =>
        restrictedInTranslation.has(operation[0]) || (!isUndo && dropsTranslation(operation, id)),
    )
  ) {
    return refuse(effects, {
      kind: ":warn",
      message: text(
        "guards/translation",
        "Some editing operations are restricted in translation mode. Use Enter at the end of paragraphs or Backspace when empty instead.",
      ),
      "disappear-after": 5000,
      report: { "error-msg": "translation-mode--restricted-operation", event: handled, ops: local },
    });
  }
  return { ...effects, "document-ops": operations.map((operation) => withTranslation(operation, id)) };
});

/** Backspace in an empty original would take the translation beside it along. */
function dropsTranslation([kind, params]: DocumentOperation, id: string): boolean {
  if (kind !== ":remove-paragraphs-after" || params["undo?"] || params.paragraphs.length !== 1) return false;
  const [paragraph] = params.paragraphs;
  return !paragraph?.content?.t.trim() && Boolean(lookup(paragraph?.translations, id)?.t);
}

function withTranslation(operation: DocumentOperation, id: string): DocumentOperation {
  const [kind, params] = operation;
  if (
    kind !== ":insert-paragraphs-after" ||
    isRemote(operation) ||
    params["only-refs?"] ||
    params["revived?"]
  )
    return operation;
  const paragraphs = params.paragraphs.map((paragraph) =>
    lookup(paragraph.translations, id) ? paragraph : setIn(paragraph, [":translations", id], emptyRichText),
  );
  return [kind, { ...params, paragraphs }];
}
