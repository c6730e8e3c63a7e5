import { type AppEvent, event } from "@client/core/loop/events";
import { type App, answerNow } from "@client/core/views/view";
import { setFieldsOp } from "@client/editing/paragraphs/set-fields-op";
import { kindIcon, kindLabel } from "@client/editing/toolbar/ElementChooser";
import type { MenuItem, MenuItems } from "@client/ui/overlays/menu-item";
import { equal } from "@model/data";
import { paragraphFormat } from "@model/document/document-format";
import type { ElementFormat } from "@model/document/element-kinds";
import { nameKey, nameKeys } from "@model/document/letter-case";
import { mainOrder, type OrderPath, type Paragraph } from "@model/document/paragraph";

type Entry = MenuItem | false | null | undefined;

const entry = (click: AppEvent, item: MenuItem): MenuItem => ({ ...item, "on-click": click });

const withAlt = (key: string) => ({ key, "mod?": true, "alt?": true });

const isOfNote = (app: App, orderPath: OrderPath): boolean =>
  answerNow(app, ":paragraph/kind", orderPath[2]?.toString()) === ":document/note";

function kindItems(app: App, { id, kind }: Paragraph, orderPath: OrderPath): MenuItems {
  const isInNote = isOfNote(app, orderPath);
  // A picture comes with its file.
  const choices = answerNow(app, ":element-choices", isInNote).filter((each) => each.kind !== ":image");
  return choices.map((choice) => ({
    label: kindLabel(app.text, choice),
    icon: kindIcon(choice.kind),
    "icon-color": choice.kind === kind ? ":primary" : ":strong-muted",
    "label-color": choice.kind === kind ? ":primary" : undefined,
    shortcut: choice.num === undefined ? undefined : { key: String(choice.num), "mod?": true },
    "on-click": event(":paragraphs/set-kind", { "paragraph-id": id, kind: choice.kind }),
  }));
}

function formattingItems(app: App, paragraph: Paragraph, orderPath: OrderPath): MenuItems {
  const { text } = app;
  const current = {
    align: ":left",
    top: 0,
    "line-height": 1,
    ...paragraphFormat(answerNow(app, ":document/format"), paragraph),
  };
  const startsPage = current["page-break?"];
  const choices = <Key extends "align" | "top" | "line-height">(
    key: Key,
    values: readonly (readonly [value: ElementFormat[Key], label: string])[],
  ) => ({
    items: values.map(([value, label]): MenuItem => {
      const endsBreak = key === "top" && startsPage;
      if (value === current[key] && !endsBreak) return { label, icon: ":ui/check", "on-click": () => {} };
      const [, change] = setFieldsOp(
        paragraph,
        [[":format", `:${key}`], value],
        ...(endsBreak ? [[[":format", ":page-break?"], false] as const] : []),
      );
      return { label, "on-click": event(":set-fields", change) };
    }),
  });
  const spacing = (count: number) =>
    `${count === 1.5 ? "1½" : count} ${count === 1 ? text("line", "line") : text("lines", "lines")}`;
  return [
    !answerNow(app, ":page/surface").isDocument &&
      equal(orderPath, mainOrder) && {
        label: text("element-menu/margins", "Margins"),
        shortcut: withAlt("f"),
        "on-click": event(":format-menu/toggle", { "paragraph-id": paragraph.id }),
      },
    {
      label: text("element-menu/alignment", "Alignment"),
      popover: choices("align", [
        [":left", text("element-menu/left", "Left")],
        [":center", text("element-menu/center", "Center")],
        [":right", text("element-menu/right", "Right")],
      ]),
    },
    {
      label: text("element-menu/spacing-before", "Spacing before"),
      popover: choices(
        "top",
        [0, 1, 1.5, 2].map((count) => [count, spacing(count)]),
      ),
    },
    {
      label: text("element-menu/line-height", "Line Height"),
      popover: choices(
        "line-height",
        [1, 1.25, 1.5, 1.75, 2].map((height) => [height, String(height)]),
      ),
    },
  ];
}

function alternatesItem({ text }: App, { id }: Paragraph): Entry {
  const own = { "paragraph-id": id };
  const items = [
    entry(event(":history/open", { ...own, tab: ":alts", "open?": true }), {
      label: text("element-menu/show-alts", "Show Alts"),
    }),
    entry(event(":alts/create", own), {
      label: text("element-menu/save-alt", "Save as Alt"),
      "shortcut-id": ":alts/save",
    }),
    entry(event(":history/open", own), {
      label: text("element-menu/show-history", "Show History"),
      "shortcut-id": ":history/paragraph",
    }),
  ];
  // Without the panel an alternate could be saved but never seen.
  return (
    items[0] && { label: text("element-menu/alts", "Alts"), icon: ":elements/alternate", popover: { items } }
  );
}

function beatItems(app: App, { id, "beat-id": beatId }: Paragraph): readonly Entry[] {
  const { text } = app;
  const isOnOneBeat = answerNow(app, ":edited-draft")?.info?.["excerpt-config"]?.["focus-beat-id"];
  return [
    Boolean(beatId && !isOnOneBeat) &&
      entry(event(":outline.beats/disconnect", { "paragraph-id": id }), {
        label: text("element-menu/disconnect-beat", "Disconnect beat"),
        icon: ":ui/block",
      }),
    entry(event(":outline.beats/add-connected", { "paragraph-id": id }), {
      label: beatId ? text("element-menu/open-beat", "Open beat") : text("element-menu/add-beat", "Add beat"),
      icon: ":ui/block",
      shortcut: { key: "b", "mod?": true, "shift?": true },
    }),
  ];
}

function productionItem(app: App, paragraph: Paragraph, orderPath: OrderPath): Entry {
  const { text } = app;
  const own = { "paragraph-id": paragraph.id };
  const stashId = paragraph["omitted?"] && paragraph["placeholder-for-stash"];
  if (paragraph.kind !== ":scene") {
    // Until the scenes are numbered, the paragraph only is to have one.
    const hasNumber = Boolean(paragraph["scene-number"] || paragraph["scene-number?"]);
    return entry(event(hasNumber ? ":scenes/remove-number" : ":scenes/add-number", own), {
      label: hasNumber
        ? text("element-menu/remove-number", "Remove scene no.")
        : text("element-menu/add-number", "Add scene number"),
      icon: ":ui/hash",
      "disabled?": !answerNow(app, ":edited-draft")?.master,
    });
  }
  return stashId
    ? entry(event(":scenes/un-omit", { "stash-id": stashId }), {
        label: text("element-menu/un-omit", "Un-omit Scene"),
        icon: ":phosphor/eye",
      })
    : entry(event(":scenes/omit", { ...own, "order-path": orderPath }), {
        label: text("element-menu/omit", "Omit Scene"),
        icon: ":phosphor/eye-closed",
      });
}

function speechItems(app: App, { id, kind }: Paragraph, orderPath: OrderPath): readonly Entry[] {
  const { text } = app;
  const place = { "paragraph-id": id, "order-path": orderPath };
  const dual = { icon: ":elements/dual", "shortcut-id": ":dual/toggle" } as const;
  if (kind === ":dual")
    return [
      entry(event(":dual/break", place), { ...dual, label: text("element-menu/break-dual", "Break dual") }),
    ];
  if (kind !== ":character") return [];
  const name = answerNow(app, ":analysis/paragraph", id)?.parts?.["character/name"];
  const excluded = answerNow(app, ":current-account")?.settings?.["completion-exclusions"]?.character;
  return [
    entry(event(":dual/create", place), { ...dual, label: text("element-menu/make-dual", "Make dual") }),
    Boolean(name) &&
      entry(event(":characters/toggle-autocomplete", { "paragraph-id": id }), {
        label:
          name && excluded && nameKeys(excluded).has(nameKey(name))
            ? text("element-menu/autocomplete", "Autocomplete again")
            : text("element-menu/no-autocomplete", "Do not autocomplete"),
      }),
  ];
}

/** A link leads to a line of the page, or opens a note. Other texts beside the page have no address. */
function linkItem(app: App, { id }: Paragraph, orderPath: OrderPath): Entry {
  const { text } = app;
  const isInText = equal(orderPath, mainOrder);
  return (
    (isInText || isOfNote(app, orderPath)) && {
      label: text("element-menu/copy-link", "Copy link"),
      icon: ":ui/link",
      "copy-value": ":topic-url",
      "clipboard-query": isInText ? { "paragraph-id": id } : { "note-id": String(orderPath[2]) },
      "clipboard-events": [event(":notifications/flash", { message: text("link-copied", "Link copied") })],
    }
  );
}

/** What a writer can do with a paragraph as a whole, as things stand now. */
export function paragraphMenuItems(app: App, paragraph: Paragraph, orderPath: OrderPath): MenuItems {
  const { text } = app;
  const { id, kind } = paragraph;
  const isScript = !answerNow(app, ":page/surface").isDocument;
  // A note or a stashed scene has neither beats nor numbers.
  const isInText = equal(orderPath, mainOrder);
  return [
    kind !== ":dual" && {
      label: text("element-menu/change", "Change element"),
      icon: kindIcon(kind),
      popover: { items: kindItems(app, paragraph, orderPath) },
    },
    alternatesItem(app, paragraph),
    {
      label: text("element-menu/formatting", "Formatting"),
      icon: ":phosphor/paragraph",
      popover: { items: formattingItems(app, paragraph, orderPath) },
    },
    { label: ":separator" },
    isScript &&
      entry(event(":table-read/play-from", { "paragraph-id": id, "once?": true }), {
        label: text("element-menu/read", "Read paragraph"),
        icon: ":phosphor/user-sound",
        "shortcut-id": answerNow(app, ":settings/value", [":table-reads?"])
          ? ":table-read/read-paragraph"
          : undefined,
      }),
    ...(isInText ? beatItems(app, paragraph) : []),
    entry(event(":comments/start-focused", { "paragraph-id": id }), {
      label: text("element-menu/comments", "Comments"),
      icon: ":sidebar/comments",
      shortcut: withAlt("m"),
    }),
    isScript && isInText && productionItem(app, paragraph, orderPath),
    ...speechItems(app, paragraph, orderPath),
    linkItem(app, paragraph, orderPath),
  ];
}
