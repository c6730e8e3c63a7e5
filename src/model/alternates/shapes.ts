import { dictOf, isNothing, isText, recordOf, type Shape } from "@model/data/shapes";
import { type DocumentShapes, isRichText } from "@model/document/field-shapes";
import type { EditSession } from "./alternates";

const isSession: Shape = (session) =>
  isNothing(session) || recordOf<EditSession>({ label: isText, "initial-richtext": isRichText })(session);

export default {
  paragraph: { "ai-edit-sessions": dictOf(isSession), "session-id": isText },
} satisfies DocumentShapes;
