import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { PAGE_CONTAINER_ID } from "@client/editing/scrolling/scroll-effects";
import { caretRect, textBoxOf } from "@client/richtext/text-offsets";
import { PrimaryButton } from "@client/ui/buttons/buttons";
import { IconButton } from "@client/ui/buttons/IconButton";
import { ShortcutKeys } from "@client/ui/displays/ShortcutKeys";
import { Icon } from "@client/ui/icons/Icon";
import { useEscape } from "@client/ui/overlays/escape";
import { Tooltip } from "@client/ui/overlays/Tooltip";
import { markedParagraphIds } from "@model/production/breakdown";
import { asTagging, taggedRanges } from "@model/production/taggings";
import { type Tagging, taggingsOrder } from "@model/production/types";
import { type SyntheticEvent, useEffect, useLayoutEffect, useRef } from "react";
import type { TaggingParams } from "../modes/state";
import { RecordField } from "../parts/RecordField";
import { TagSelect, useVisibleTags } from "../tags/TagLabel";

const GAP = 6;
/** The chips lie over the foot of the view. */
const CHIPS_HEIGHT = 112;

/** Under the words, or over them where there is no room. */
function place(bubble: HTMLElement, { "paragraph-id": id, field, offset, length }: TaggingParams): void {
  const [box, view] = [
    textBoxOf(id, field),
    document.getElementById(PAGE_CONTAINER_ID)?.getBoundingClientRect(),
  ];
  bubble.hidden = !box;
  if (!box || !view) return;
  const [start, end] = [caretRect(box, offset), caretRect(box, offset + length - 1)];
  bubble.style.translate = "";
  const own = bubble.getBoundingClientRect();
  const fitsBelow = end.bottom + GAP + own.height < view.bottom - CHIPS_HEIGHT;
  const top = fitsBelow ? end.bottom + GAP : start.top - GAP - own.height;
  const left = Math.max(view.left + GAP, Math.min(start.left, view.right - own.width - 3 * GAP));
  bubble.style.translate = `${Math.round(left - own.left)}px ${Math.round(top - own.top)}px`;
}

const keepFromPage = (from: SyntheticEvent) => from.stopPropagation();
const confirm = event(":breakdown-mode/hide-popover", { "confirm?": true });

type Props = { readonly params: TaggingParams };

function Tools({ params, tagging }: Props & { readonly tagging: Tagging }) {
  const { text } = useApp();
  const breakdown = useQuery(":breakdown-mode/analysis");
  const look = { size: 16, small: true, disabled: !useQuery(":write-access?") };
  const own = { "tagging-id": tagging.id, "paragraph-id": params["paragraph-id"] };
  const count = markedParagraphIds(breakdown, tagging.id).length;
  const hasOthers = (breakdown["taggings-by-tag"].get(tagging["tag-id"] ?? "")?.length ?? 0) > 1;
  const above = (label: string) => ({ label, placement: ":top" }) as const;
  const merge = event(":breakdown-mode/open-merge-tagging-modal", {
    "from-ids": [tagging.id],
    "paragraph-id": params["paragraph-id"],
  });
  return (
    <>
      <IconButton
        {...look}
        icon=":phosphor/trash"
        tooltip={above(text("breakdown/remove", "Remove tagging"))}
        onClick={event(":breakdown-mode/remove-tagging", own)}
      />
      {(count > 1 || breakdown.taggings.get(tagging.id)?.["named?"]) && (
        <IconButton
          {...look}
          icon=":ui/plus"
          tooltip={above(text("breakdown/split-off", "Create a new tagging for this paragraph"))}
          onClick={event(":breakdown-mode/split-tagging", own)}
        />
      )}
      {(count > 1 || hasOthers) && (
        <span className="bubble-elsewhere">
          {count > 1 && (
            <Tooltip {...above(text("breakdown/tagged-in", "Tagged in %1 paragraphs", [count]))}>
              <span className="flex-cc">
                <Icon icon=":phosphor/paragraph" size={14} color=":muted" />
                {count}
              </span>
            </Tooltip>
          )}
          <IconButton
            {...look}
            icon=":phosphor/unite"
            tooltip={above(text("breakdown/merge-to", "Merge to another tagging..."))}
            onClick={merge}
          />
        </span>
      )}
    </>
  );
}

function Bubble({ params, tagging }: Props & { readonly tagging: Tagging }) {
  const { dispatch, text } = useApp();
  const bubble = useRef<HTMLDivElement>(null);
  const mayWrite = useQuery(":write-access?");
  // Whatever moves the words draws it again.
  useQuery(":page/layout");
  useQuery(":page/rendered-ids");
  useQuery(":breakdown-mode/analysed");
  useLayoutEffect(() => place(bubble.current!, params));
  useEscape(true, () => dispatch(confirm));
  const choose = text("production.tag/choose-a-tag", "Choose a tag");
  return (
    <div
      ref={bubble}
      role="toolbar"
      aria-label={text("breakdown/tagging", "Tagging")}
      className="tagging-bubble"
      onMouseDown={keepFromPage}
      onClick={keepFromPage}
      onKeyDown={(key) => key.key === "Enter" && (key.ctrlKey || key.metaKey) && dispatch(confirm)}
    >
      <div className="production-row">
        <RecordField
          id={tagging.id}
          orderPath={taggingsOrder}
          field=":content"
          className="is-title"
          placeholder={text("breakdown/edit-title", "Edit tagging title…")}
          onEnter={() => dispatch(confirm)}
        />
        <Tools params={params} tagging={tagging} />
      </div>
      <div className="production-row">
        <TagSelect
          tags={useVisibleTags()}
          value={tagging["tag-id"]}
          placeholder={choose}
          aria-label={choose}
          disabled={!mayWrite}
          onChoose={(id) =>
            dispatch(event(":breakdown-mode/set-tag-id", { "tagging-ids": [tagging.id], "tag-id": id }))
          }
        />
        <PrimaryButton small onClick={confirm}>
          <span className="production-row">
            {text("production.tag/tag-it", "Tag")}
            <ShortcutKeys small chord={{ "mod?": true, key: "Enter" }} />
          </span>
        </PrimaryButton>
      </div>
    </div>
  );
}

/** It follows its words while co-writers type, and closes when they or the tagging are gone. */
export function TaggingBubble({ params }: Props) {
  const { dispatch } = useApp();
  const tagging = asTagging(useQuery(":paragraph-raw", params["tagging-id"]));
  const paragraph = useQuery(":paragraph-raw", params["paragraph-id"]);
  const ranges =
    paragraph && tagging ? taggedRanges(paragraph).filter((range) => range["tagging-id"] === tagging.id) : [];
  const range =
    ranges.find(({ field, offset }) => field === params.field && offset === params.offset) ?? ranges[0];
  const isGone = !range;
  useEffect(() => {
    if (isGone) dispatch(event(":breakdown-mode/hide-popover"));
  }, [dispatch, isGone]);
  return range && tagging ? <Bubble params={range} tagging={tagging} /> : null;
}
