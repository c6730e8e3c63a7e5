import { equal } from "@model/data";
import { type HoldsDocument, orderIds, paragraphById } from "@model/document/paragraph";
import type { ExcerptConfig } from "@model/merge/excerpt";
import {
  applyDocumentOperations,
  opsParagraphIds,
  toPathOperations,
} from "@model/operations/applying/document-operations";
import type { DocumentOperation } from "@model/operations/types";
import type { Events, HandlerContext } from "./events";

type Operations = readonly DocumentOperation[];
type Notice = Events[":notifications/show"];

const changesBeatOrder = (operation: DocumentOperation): boolean =>
  toPathOperations(operation).some(({ p }) => equal(p, [":document", ":outline", ":beats"]));

function beatFocusRefusal(
  { text }: HandlerContext,
  ops: Operations,
  config: ExcerptConfig,
  after: HoldsDocument,
): Notice | undefined {
  const first = paragraphById(after, config["focus-paragraph-id"]);
  if (first && first["beat-id"] === config["focus-beat-id"]) {
    const [order, touched] = [orderIds(after), opsParagraphIds(ops)];
    const above = order.slice(0, Math.max(0, order.indexOf(first.id)));
    if (!above.some((id) => touched.has(id))) return undefined;
  }
  return {
    kind: ":error",
    message: text("guards/beat-branch", "Action forbidden in beat-focused branch"),
    "disappear-after": 2000,
    "report?": true,
    report: { "error-msg": ":beat-focused-branch-forbidden", "focused-beat-info": config, ops },
  };
}

function excerptBeatsRefusal(
  { text }: HandlerContext,
  ops: Operations,
  after: HoldsDocument,
): Notice | undefined {
  if (![...opsParagraphIds(ops)].some((id) => paragraphById(after, id)?.kind === ":outline/beat"))
    return undefined;
  return {
    kind: ":error",
    message: text("guards/beats", "Can't change beats in this branch"),
    "disappear-after": 2000,
    "report?": true,
    report: { "error-msg": ":beats-affected-in-excerpt-without-outline", ops },
  };
}

/** Why the writer's operations reach outside the open branch; nothing when they don't. */
export function branchRefusal(context: HandlerContext, all: Operations): Notice | undefined {
  const { state, text } = context;
  const config = state.edit?.draft?.info?.["excerpt-config"];
  // What was cut comes back with its hidden card where it is pasted.
  const operations = all.filter(([, params]) => !params["undo?"]);
  if (operations.length === 0 || !config || (!config["focus-beat-id"] && config["outline?"] !== false))
    return undefined;
  if (operations.some(changesBeatOrder)) {
    const message = text(
      "outline/branch-restriction",
      "You can't add, remove, or rearrange beats or acts in this branch.",
    );
    return { kind: ":warn", message, "disappear-after": 5000 };
  }
  const after = applyDocumentOperations(state, all);
  return config["focus-beat-id"]
    ? beatFocusRefusal(context, operations, config, after)
    : excerptBeatsRefusal(context, operations, after);
}
