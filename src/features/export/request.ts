// From the form to the request that a file is built from.

import { editedScript, editedScriptId, fileNameOf } from "@client/core/records/script-records";
import { accountSetting } from "@client/core/state/account-settings";
import type { State } from "@client/core/state/state";
import { shownTranslationId } from "@client/core/state/translation-mode";
import { locale } from "@client/core/views/time-text";
import type { Text } from "@client/core/views/translation";
import { selectedParts } from "@client/richtext/selected-paragraphs";
import { draftSnapshots, snapshotRecord } from "@features/snapshots/records";
import { dateTimeText } from "@features/snapshots/texts";
import { writerColors } from "@features/snapshots/tracking/writer-colors";
import { dict, setOf, ValueSet } from "@model/data";
import type { Document } from "@model/document/paragraph";
import { scriptLanguage } from "@model/document/script-language";
import {
  type ChangeColors,
  type ExportForm,
  type ExportRequest,
  fileTitle,
  fileWords,
  markingRequest,
} from "@model/files/export-form";
import { inTranslation } from "@model/modes/translations";
import { type ExportTopic, exportedDraftId } from "./export-state";

/** The snapshot on the page; nothing for the draft itself. */
export function shownSnapshotId(state: State, topic: ExportTopic): string | undefined {
  if (topic[0] === ":drafts") return undefined;
  return topic[0] === ":snapshots/compare-current" ? draftSnapshots(state, topic[2])[0]?.id : topic[1];
}

export function exportAddress(state: State, topic: ExportTopic): string {
  const shown = shownSnapshotId(state, topic);
  const versions: Readonly<Record<ExportTopic[0], string>> = {
    ":drafts": "",
    ":revisions": `/revisions/${shown}`,
    ":snapshots": `/snapshots/${shown}`,
    ":snapshots/compare": `/snapshots/${shown}/compare/${topic[3]}`,
    ":snapshots/compare-current": `/snapshots/${shown}/compare/${topic[1]}`,
  };
  return `/drafts/${exportedDraftId(topic)}${versions[topic[0]]}/export`;
}

function filenamePrefix(state: State, topic: ExportTopic, now: number): string {
  if (topic[0] === ":drafts") {
    const draft = state.edit?.draft;
    return `${(!draft?.master && draft?.description) || "current_draft"}_${dateTimeText(new Date(now))}`;
  }
  if (topic[0] === ":snapshots/compare") return `compare_${topic[3]}_${topic[1]}`;
  if (topic[0] === ":snapshots/compare-current") return "";
  const name =
    snapshotRecord(state, { "snapshot-id": topic[1], "draft-id": topic[2] })?.description || topic[1];
  return `${topic[0] === ":revisions" ? "revision" : "snapshot"}_${name}`;
}

function titleOf(state: State, topic: ExportTopic, request: ExportRequest, now: number): string {
  const prefix = filenamePrefix(state, topic, now).trim();
  // Each actor gets a file of their own.
  const character = request["export-area"] === "sides" && request.character?.toUpperCase();
  const name = fileTitle([fileNameOf(editedScript(state)), character, prefix].filter(Boolean).join("-"));
  if (topic[0] === ":drafts") return name;
  return name + (request["unmark-ins?"] ? "" : "-changes") + (request["hide-del?"] ? "" : "-deletions");
}

const draftSetting = (state: State, topic: ExportTopic, key: ":changemark-mode" | ":hide-stars?") =>
  accountSetting(state, [":drafts", exportedDraftId(topic), key]);

const colorsByMode = new Map<unknown, ChangeColors>([
  [":hide", ":hide"],
  [":by-writer", ":by-author"],
  [":by-revision", ":by-revision"],
  [":by-blue", ":by-blue"],
  [":by-type", ":by-type"],
]);

function colorsOnScreen(state: State, topic: ExportTopic): ChangeColors {
  if (topic[0] === ":drafts")
    return colorsByMode.get(draftSetting(state, topic, ":changemark-mode")) ?? ":by-author";
  return colorsByMode.get(state.edit?.snapshots?.["marks-mode"]) ?? ":by-type";
}

function markingOf(state: State, topic: ExportTopic, form: ExportForm): ExportRequest {
  const areMarksHidden = draftSetting(state, topic, ":changemark-mode") === ":hide";
  return markingRequest(form, {
    colors: colorsOnScreen(state, topic),
    "stars?": !areMarksHidden && !draftSetting(state, topic, ":hide-stars?"),
  });
}

/** A comparison is printed as it is shown, with its deleted text. */
function viewOptions(state: State, topic: ExportTopic, form: ExportForm): ExportRequest {
  if (topic[0] === ":drafts") return {};
  const isPlain = form["change-marking"] === ":none" || form.format !== ":pdf";
  return {
    "tracking-base-id": state.edit?.snapshots?.["base-snapshot-id"] ?? null,
    "unmark-ins?": isPlain,
    "hide-del?": isPlain || Boolean(form["hide-del?"]),
  };
}

function highlightedCharacters(state: State): ValueSet<string> {
  const names = accountSetting(state, [":highlighted-characters", editedScriptId(state) ?? ""]);
  return names instanceof ValueSet ? names : setOf();
}

/** How files tell the time. */
export const writersClock = (now: number) => ({
  "utc-offset": -new Date(now).getTimezoneOffset() || 0,
  locale: locale(),
});
export type WritersClock = ReturnType<typeof writersClock>;

/** What stands below an English text is English, too, whatever the language of the window. */
export function wordsOfFile(
  text: Text,
  document?: Document,
  translationId?: string | null,
): typeof fileWords {
  const isEnglish = document && scriptLanguage(inTranslation({ document }, translationId)) === "en";
  return {
    footnotes: isEnglish ? fileWords.footnotes : text("footnotes", "Footnotes"),
    references: isEnglish ? fileWords.references : text("references", "References"),
    untitled: text("untitled", "Untitled"),
    "written-by": text("written-by", "Written by"),
  };
}

export function exportRequest(
  state: State,
  topic: ExportTopic,
  form: ExportForm,
  now: number,
): ExportRequest {
  const {
    "mov-mark": _mark,
    "simple-marks?": _simple,
    "show-stars?": _stars,
    "tracking-base-id": _base,
    highlight: _highlight,
    color: _color,
    ...rest
  } = form;
  const request: ExportRequest = {
    ...rest,
    ...viewOptions(state, topic, form),
    ...markingOf(state, topic, form),
    ...(form["export-area"] === "selection" && {
      "selection-ids": selectedParts(state).map(([{ id }]) => id),
    }),
    "collab-colors": dict<string, string>(writerColors(state)),
    "highlighted-characters": form["highlighted-characters"] ?? highlightedCharacters(state),
    "translation-id": shownTranslationId(state) ?? null,
    ...writersClock(now),
  };
  return { ...request, title: titleOf(state, topic, request, now) };
}
