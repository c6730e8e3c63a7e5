import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { SettingSwitch } from "@client/ui/displays/SettingRow";
import { useFocusOnce } from "@client/ui/instance";
import { DialogButtons } from "@client/ui/overlays/DialogButtons";
import { mainModalContent } from "@client/ui/overlays/MainModal";
import { SaveButton } from "@client/ui/overlays/SaveButton";
import { Select } from "@client/ui/pickers/Select";
import { lookup } from "@model/data";
import { tempSceneNumbersOf } from "@model/document/analysis/analysis-readers";
import { paragraphById } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { taggingSceneIds } from "@model/production/breakdown";
import { findTaggingByTitle, shortSceneLabel, taggingById } from "@model/production/taggings";
import type { Tagging, TagId } from "@model/production/types";
import { useState } from "react";
import { TagSelect, useVisibleTags } from "../tags/TagLabel";
import type { MergeRequest } from "./tagging-events";

/** Gives the scenes of a tagging by the numbers that the page shows, or by their places while it shows none. */
export function useScenesText(): (id: ParagraphId) => string {
  const breakdown = useQuery(":breakdown-mode/analysis");
  const document = useQuery(":breakdown-mode/analysed");
  const places = useQuery(":analysis/places");
  const shown = places && tempSceneNumbersOf(places);
  return (id) =>
    taggingSceneIds(breakdown, id)
      .flatMap((sceneId) => paragraphById({ document }, sceneId) ?? [])
      .map((scene) => {
        const place = breakdown["nav-items"].get(scene.id)?.index;
        const number = lookup(shown, scene.id) ?? (place !== undefined && { base: place + 1, sub: [] });
        return shortSceneLabel({ document }, { ...(number && { "temp-scene-number": number }), ...scene });
      })
      .join(", ");
}

/** The other taggings of the category; of several that are merged, one may be the target, and those come first. */
function useCandidates({ "from-ids": fromIds, "paragraph-id": paragraphId }: MergeRequest) {
  const breakdown = useQuery(":breakdown-mode/analysis");
  const document = useQuery(":breakdown-mode/analysed");
  const scenesOf = useScenesText();
  const ofTag =
    breakdown["taggings-by-tag"].get(taggingById({ document }, fromIds[0])?.["tag-id"] ?? "") ?? [];
  const isSource = ({ id }: Tagging) => fromIds.includes(id);
  const all = [
    ...(fromIds.length > 1 ? ofTag.filter(isSource) : []),
    ...ofTag.filter((tagging) => !isSource(tagging)),
  ];
  // The inspector names no paragraph, since all of its element is merged. It shows one of this scene.
  const panelScene = useQuery(":production/scene-id");
  const sceneId = paragraphId ? breakdown["scene-of"].get(paragraphId) : panelScene;
  const inScene = all.filter(({ id }) => breakdown.taggings.get(id)?.["scene-ids"].has(sceneId ?? ""));
  return { all, inScene, scenesOf };
}

type MergeProps = {
  readonly request: MergeRequest;
  readonly onClose: () => void;
  readonly isInPopover?: boolean;
};

export function MergeTaggings({ request, onClose, isInPopover }: MergeProps) {
  const { dispatch, text } = useApp();
  const [chosenId, setChosenId] = useState<unknown>();
  const [isSameScene, setIsSameScene] = useState(false);
  const { all, inScene, scenesOf } = useCandidates(request);
  const candidates = isSameScene ? inScene : all;
  const target = candidates.find(({ id }) => id === chosenId) ?? candidates[0];
  const describe = ({ id }: Tagging) =>
    [
      scenesOf(id) && text("breakdown/scenes-are", "Scenes: %1", [scenesOf(id)]),
      request["from-ids"].includes(id) && text("breakdown/selected", "(selected)"),
    ]
      .filter(Boolean)
      .join(" ");
  const merge = () => {
    onClose();
    if (target) dispatch(event(":breakdown-mode/merge-taggings", { ...request, "to-id": target.id }));
  };
  return (
    <div className={isInPopover ? "panel tagging-dialog" : "dialog-card tagging-dialog"}>
      <div>
        <h2 id={isInPopover ? undefined : "ui-prompt-title"} className="dialog-title">
          {text("breakdown/merge-taggings", "Merge taggings")}
        </h2>
        <p className="f7 muted">{text("breakdown/merge-hint", "Choose another tagging to merge into")}</p>
      </div>
      {!isInPopover && (
        <SettingSwitch
          label={text("breakdown/same-scene", "Only show taggings from same scene")}
          on={isSameScene}
          disabled={inScene.length === 0}
          onClick={() => setIsSameScene(!isSameScene)}
        />
      )}
      <Select
        fuzzySearch
        matchWidth
        triggerClass="production-select"
        aria-label={text("breakdown/select-tagging", "Select a tagging")}
        searchPlaceholder={text("breakdown/search", "Search taggings...")}
        disabled={!target}
        entries={candidates.map((tagging) => ({
          key: tagging.id,
          value: tagging.id,
          label: tagging.content?.t ?? text("untitled", "Untitled"),
          description: describe(tagging),
        }))}
        activeValue={target?.id}
        activeLabel={text("breakdown/no-candidates", "No matching taggings available")}
        onSelect={({ value }) => setChosenId(value)}
      />
      <DialogButtons>
        <SaveButton disabled={!target} onClick={merge}>
          {text("merge", "Merge")}
        </SaveButton>
        <SecondaryButton onClick={onClose}>{text("cancel", "Cancel")}</SecondaryButton>
      </DialogButtons>
    </div>
  );
}

function MergeModal() {
  const { dispatch } = useApp();
  // Safe: the event that opens this component gives it. It is kept while the modal fades.
  const [request] = useState(useQuery(":main-modal")?.info as MergeRequest);
  return <MergeTaggings request={request} onClose={() => dispatch(event(":main-modal/close"))} />;
}

const lastTagSetting = ":breakdown-mode/last-tag";

function CreateTaggingModal() {
  const { dispatch, text } = useApp();
  // Safe: the event that opens this component gives it.
  const [title, setTitle] = useState(
    (useQuery(":main-modal")?.info as { readonly title: string } | undefined)?.title ?? "",
  );
  const tags = useVisibleTags();
  const lastId = useQuery(":ui/setting-value", lastTagSetting);
  const [chosenId, setChosenId] = useState<TagId>();
  const ofTag = useQuery(":breakdown-mode/analysis")["taggings-by-tag"];
  const withTitle = tags.filter(({ id }) => findTaggingByTitle(ofTag.get(id) ?? [], title));
  // What is known already isn't made again under another category. Ten props in a row are chosen once. Another project
  // has other categories.
  const offered = withTitle.length > 0 ? withTitle : tags;
  const tagId = chosenId ?? (offered.find(({ id }) => id === lastId) ?? withTitle[0])?.id;
  const create = () => {
    if (!title.trim() || !tagId) return;
    dispatch(event(":ui/set-value", { setting: lastTagSetting, value: tagId }));
    dispatch(event(":breakdown-mode/create-tagging-for-scene", { title, "tag-id": tagId }));
  };
  const category = text("breakdown/category", "Category");
  return (
    <div className="dialog-card tagging-dialog">
      <h2 id="ui-prompt-title" className="dialog-title">
        {text("breakdown/create-tagging", "Create tagging")}
      </h2>
      <label>
        <span className="field-label">{text("title", "Title")}</span>
        <input
          ref={useFocusOnce()}
          className="field"
          placeholder={text("breakdown/title-placeholder", "Tagging title...")}
          value={title}
          onChange={({ target }) => setTitle(target.value)}
          onKeyDown={(key) => key.key === "Enter" && create()}
        />
      </label>
      <div>
        <span className="field-label">{category}</span>
        <TagSelect
          tags={tags}
          value={tagId}
          aria-label={category}
          placeholder={text("breakdown/select-category", "Select category")}
          onChoose={setChosenId}
        />
      </div>
      <DialogButtons>
        <SaveButton disabled={!title.trim() || !tagId} onClick={create}>
          {text("create", "Create")}
        </SaveButton>
        <SecondaryButton onClick={event(":main-modal/close")}>{text("cancel", "Cancel")}</SecondaryButton>
      </DialogButtons>
    </div>
  );
}

mainModalContent(":breakdown-merge", MergeModal);
mainModalContent(":breakdown-create-tagging", CreateTaggingModal);
