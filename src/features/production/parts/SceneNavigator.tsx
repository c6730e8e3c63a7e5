import { type AppEvent, event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { IconButton } from "@client/ui/buttons/IconButton";
import { Icon } from "@client/ui/icons/Icon";
import type { SelectEntry } from "@client/ui/lists/Listbox";
import { Select } from "@client/ui/pickers/Select";
import { lookup } from "@model/data";
import { capitalsOf } from "@model/document/letter-case";
import type { ParagraphId } from "@model/document/rich-text";
import { formatSceneNumber } from "@model/document/screenplay/scene-number";
import { breakdownStatuses } from "./breakdown-statuses";

export function SceneListItem({ id, hasStatus }: { readonly id: ParagraphId; readonly hasStatus: boolean }) {
  const { text } = useApp();
  const scene = useQuery(":paragraph-raw", id);
  const page = useQuery(":analysis/page-label", id);
  const format = lookup(useQuery(":document/format").elements, ":scene");
  const language = useQuery(":document/language");
  const number = scene?.["scene-number"];
  const value = scene?.["breakdown-status"] ?? ":none";
  const status = hasStatus ? breakdownStatuses(text).find((each) => each.value === value) : undefined;
  return (
    <span className="scene-item">
      {status && <Icon icon={status.icon} size={14} color={status.color} />}
      {number && <b>{formatSceneNumber(number, format)}</b>}
      <b className="truncate flex-g1">
        {capitalsOf(scene, language).trim() || <i>{text("untitled", "Untitled")}</i>}
      </b>
      {status && <span className="off-screen">{status.label}</span>}
      {page !== undefined && <small>{text("production/page-short", "p.%1", [page])}</small>}
    </span>
  );
}

export const useSceneEntries = (hasStatus: boolean): readonly SelectEntry[] =>
  Array.from(useQuery(":breakdown-mode/analysis")["nav-items"].keys(), (id) => ({
    key: id,
    value: id,
    label: <SceneListItem id={id} hasStatus={hasStatus} />,
  }));

type Step = readonly [label: string, step: AppEvent];

export const Steps = ({ previous, next }: { readonly previous: Step; readonly next: Step }) => (
  <span className="production-steps">
    <IconButton
      icon=":chevron/up"
      size={14}
      small
      tooltip={{ label: previous[0], placement: ":bottom" }}
      onClick={previous[1]}
    />
    <IconButton
      icon=":chevron/down"
      size={14}
      small
      tooltip={{ label: next[0], placement: ":bottom" }}
      onClick={next[1]}
    />
  </span>
);

export function SceneNavigator({ hasStatus = false }: { readonly hasStatus?: boolean }) {
  const { dispatch, text } = useApp();
  return (
    <>
      <h3>{text("scene", "Scene")}</h3>
      <div className="scene-navigator">
        <Select
          compact
          align=":right"
          width={320}
          triggerClass="production-select"
          aria-label={text("scene", "Scene")}
          entries={useSceneEntries(hasStatus)}
          activeValue={useQuery(":production/scene-id")}
          activeLabel={text("production/scene-placeholder", "Scene...")}
          onSelect={({ value }) => dispatch(event(":production/go-to-scene", { "scene-id": String(value) }))}
        />
        <Steps
          previous={[text("production/previous-scene", "Previous scene"), event(":nav-outline/prev-scene")]}
          next={[text("production/next-scene", "Next scene"), event(":nav-outline/next-scene")]}
        />
      </div>
    </>
  );
}
