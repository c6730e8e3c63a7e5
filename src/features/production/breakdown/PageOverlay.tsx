import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { isCovered } from "@client/core/window/covered";
import { takesLetters } from "@client/core/window/own-keys";
import { latinLetter } from "@client/core/window/pressed-key";
import { placeOnPage } from "@client/page/places";
import type { Breakdown } from "@model/production/breakdown";
import { isEnabledTag, isVisibleTag } from "@model/production/tags";
import type { ProductionTag } from "@model/production/types";
import { useEffect, useMemo } from "react";
import { useFollowedDocument } from "../modes/state";
import { shadeOf } from "../tags/TagLabel";
import { TaggingBubble } from "./TaggingBubble";
import "./breakdown.css";

function tagHighlightCss(tag: ProductionTag, breakdown: Breakdown): string {
  const ids = (breakdown["taggings-by-tag"].get(tag.id) ?? []).map(({ id }) => id).sort();
  if (!isEnabledTag(tag) || !tag.color || ids.length === 0) return "";
  const selectors = ids.map((id) => `.page-loaded.breakdown-mode .highlight-${CSS.escape(id)}`);
  return `${selectors.join(",")}{--tagging-wash:${shadeOf(tag.color, 20)}}`;
}

/** One sheet for each category, so that a new tagging has the browser read only one of them again. */
function Highlights() {
  const tags = useQuery(":production/ordered-tags");
  const breakdown = useQuery(":breakdown-mode/analysis");
  return useMemo(
    () => tags.map((tag) => <style key={tag.id}>{tagHighlightCss(tag, breakdown)}</style>),
    [tags, breakdown],
  );
}

/** The script takes no letters in this mode; every other field does, and so does an open list. */
const isWrittenIn = (target: HTMLElement): boolean =>
  takesLetters(target) ||
  target.closest("input, textarea, select") !== null ||
  (target.isContentEditable && !target.matches('[aria-readonly="true"], .selection-keys'));

function useTagKeys(): void {
  const { dispatch } = useApp();
  const tags = useQuery(":production/ordered-tags");
  useEffect(() => {
    const withKey = (key: string) => tags.find((tag) => isVisibleTag(tag) && tag.shortcut?.key === key);
    const keyDown = (pressed: KeyboardEvent) => {
      if (
        pressed.ctrlKey ||
        pressed.metaKey ||
        pressed.altKey ||
        isCovered(window) ||
        !(pressed.target instanceof HTMLElement) ||
        isWrittenIn(pressed.target)
      )
        return;
      const tag = withKey(pressed.key) ?? withKey(latinLetter(pressed) ?? pressed.key);
      if (!tag) return;
      pressed.preventDefault();
      pressed.stopPropagation();
      // The browser tells of the last move of the selection in a later task.
      document.dispatchEvent(new Event("selectionchange"));
      dispatch(event(":breakdown-mode/set-active-tag", { "tag-id": tag.id }));
    };
    window.addEventListener("keydown", keyDown, true);
    return () => window.removeEventListener("keydown", keyDown, true);
  }, [dispatch, tags]);
}

function OpenOverlay() {
  useFollowedDocument();
  useTagKeys();
  const params = useQuery(":breakdown-mode/tagging-params");
  const isSelecting = useQuery(":selection/selecting?");
  return (
    <>
      <Highlights />
      {params && !isSelecting && <TaggingBubble params={params} />}
    </>
  );
}

const PageOverlay = () => (useQuery(":breakdown-mode/open?") ? <OpenOverlay /> : null);

placeOnPage("overlay", PageOverlay);
