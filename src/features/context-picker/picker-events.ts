// A "/" in a comment or a prompt offers parts of the work to refer to.

import { command } from "@client/core/loop/commands";
import { event, type HandlerContext, handle } from "@client/core/loop/events";
import { formOf } from "@client/ui/forms";
import type { Keyword } from "@model/data";
import { childOrder, mainOrder, orderParagraphs, paragraphById } from "@model/document/paragraph";
import { itemDisplayText } from "@model/document/paragraph-text";
import type { ContainerRef, ParagraphId } from "@model/document/rich-text";
import { beatsPath } from "@model/outline/cards";
import { beatAndInboxOrder } from "@model/outline/outline";

type ContextEntry = {
  readonly title: string;
  readonly subtext?: string;
  readonly "fuzzy/icon": Keyword;
  readonly target: ContainerRef;
};

declare module "@client/ui/forms" {
  interface Forms {
    ":container-ref/picker": {
      /** The field, and the place of its "/". */
      readonly "paragraph-id": ParagraphId;
      readonly offset: number;
      readonly entries: readonly ContextEntry[];
    };
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    ":container-ref/open-picker": { readonly "paragraph-id": ParagraphId; readonly offset: number };
    ":container-ref-picker/insert": { readonly "container-ref": ContainerRef };
    ":container-ref-picker/close": { readonly "refocus?"?: boolean; readonly typed?: string };
  }
}

export const form = ":container-ref/picker";

function contextEntries({ state, text }: HandlerContext): readonly ContextEntry[] {
  const titleOf = (id: ParagraphId) => itemDisplayText((other) => paragraphById(state, other), id);
  const notes = orderParagraphs(state, [":document", ":notes"]).filter(
    (note) => note["note-type"] !== ":source-content",
  );
  return [
    ...notes.map(
      ({ id }): ContextEntry => ({
        title: titleOf(id),
        "fuzzy/icon": ":sidebar/note",
        target: { "paragraph-id": id, "order-path": childOrder(id), kind: ":note" },
      }),
    ),
    ...beatAndInboxOrder(state).flatMap((id): ContextEntry[] => [
      {
        title: titleOf(id),
        subtext: text("context/beat", "Beat and note"),
        "fuzzy/icon": ":ui/block",
        target: { "paragraph-id": id, kind: ":beat" },
      },
      {
        title: titleOf(id),
        subtext: text("context/section", "Script section of beat"),
        "fuzzy/icon": ":ui/page",
        target: { "paragraph-id": id, kind: ":document-section" },
      },
    ]),
    {
      title: text("script", "Script"),
      subtext: text("context/script", "Whole script"),
      "fuzzy/icon": ":ui/page",
      target: { "order-path": mainOrder, kind: ":document" },
    },
    {
      title: text("outline", "Outline"),
      subtext: text("script-outline", "Script outline"),
      "fuzzy/icon": ":beats/board",
      target: { "order-path": beatsPath, kind: ":outline" },
    },
  ];
}

handle(":container-ref/open-picker", (context, place) => ({
  "focus-field": true,
  "dispatch-after": [event(":forms/set", { form, value: { ...place, entries: contextEntries(context) } })],
}));

handle(":container-ref-picker/insert", ({ state }, target) => {
  const open = formOf(state, form);
  if (!open) return;
  const { "paragraph-id": id, offset } = open;
  return {
    "dispatch-first": [event(":forms/reset", { form })],
    "send-commands": [
      { "paragraph-id": id, command: command(":pm/insert-container-ref", { ...target, offset }) },
      { "paragraph-id": id, command: command(":quill/focus") },
    ],
  };
});

handle(":container-ref-picker/close", ({ state }, how = {}) => {
  const open = formOf(state, form);
  if (!open) return;
  return {
    "dispatch-first": [event(":forms/reset", { form })],
    "send-commands": [
      ...(how["refocus?"] ? [command(":quill/focus", open.offset + 1)] : []),
      ...(how.typed ? [command(":richtext/type", how.typed)] : []),
    ].map((each) => ({ "paragraph-id": open["paragraph-id"], command: each })),
  };
});
