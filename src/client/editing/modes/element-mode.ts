import { event, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { setAt } from "@client/core/state/set-at";
import { paragraphById } from "@model/document/paragraph";
import { caretEffects, currentOrder, focusedId, focusPosition } from "../focus/focus-ops";
import { kindChoices, kindOfKey } from "../paragraphs/kind-choices";

const modePath = [":edit", ":element-mode"] as const;

/** Whatever the choice brings puts the caret somewhere itself. */
const leave = [{ p: modePath, set: {} }];

handle(":element-mode/activate", ({ state }, { "paragraph-id": id, "tfm?": isInToolbar = false }) => ({
  "apply-ops": [
    {
      p: modePath,
      set: {
        "active?": !isInToolbar,
        "tfm?": isInToolbar,
        "paragraph-id": id,
        offset: focusPosition(state, id)?.offset ?? ":end",
      },
    },
  ],
}));

handle(":element-mode/toggle", ({ state }, payload = {}) => {
  const mode = state.edit?.["element-mode"];
  if (!mode?.["active?"] && !mode?.["tfm?"]) {
    const id = payload["paragraph-id"] ?? focusedId(state);
    if (payload["close?"] || !id) return;
    return { "dispatch-after": [event(":element-mode/activate", { ...payload, "paragraph-id": id })] };
  }
  const paragraph = paragraphById(state, mode["paragraph-id"]);
  return mergeEffects(
    { "apply-ops": leave },
    paragraph &&
      // The caret has followed what co-writers did meanwhile.
      caretEffects(state, null, paragraph.id, { offset: mode.offset, ...focusPosition(state, paragraph.id) }),
  );
});

handle(":element-mode/key", ({ state }, { key, kind: chosen, "order-path": path = currentOrder(state) }) => {
  const paragraph = paragraphById(state, state.edit?.["element-mode"]?.["paragraph-id"]);
  if (!paragraph) return;
  const choices = kindChoices(state, state.edit?.tfm?.focus === ":note");
  const kind = chosen ?? (key === undefined ? undefined : kindOfKey(choices, key));
  const { id } = paragraph;
  if (kind === ":image" && paragraph.kind !== kind)
    return { "dispatch-after": [event(":element-mode/toggle"), event(":images/add")] };
  if (kind)
    return {
      "apply-ops": leave,
      "dispatch-after": [event(":paragraphs/set-kind", { "paragraph-id": id, kind })],
    };
  if (key !== "Enter") return { "dispatch-after": [event(":element-mode/toggle")] };
  const insert = event(":insert-kind-after", {
    "after-paragraph-id": id,
    "order-path": path,
    kind: paragraph.kind,
  });
  return { "apply-ops": leave, "dispatch-after": [insert] };
});

handle(":element-mode/choose", ({ state }, { "paragraph-id": id, "order-path": path, kind }) => {
  const highlighted = state.edit?.["element-mode"]?.["focused-kind"];
  return {
    "apply-ops": leave,
    "dispatch-after": [
      highlighted
        ? event(":paragraphs/set-kind", { "paragraph-id": id, kind: highlighted })
        : event(":insert-kind-after", { "after-paragraph-id": id, "order-path": path, kind }),
    ],
  };
});

handle(":element-mode/move", ({ state }, { key, current, elements }) => {
  const from = state.edit?.["element-mode"]?.["focused-kind"] ?? current;
  const index = elements.findIndex(({ kind }) => kind === from);
  const next =
    key === "ArrowUp" ? elements.at(Math.max(index, 0) - 1) : elements[(index + 1) % elements.length];
  return next && { "apply-ops": [setAt([...modePath, ":focused-kind"], next.kind)] };
});
