import { event } from "@client/core/loop/events";
import { formatMinutesHm } from "@client/core/views/time-text";
import { useApp, useQuery } from "@client/core/views/view";
import { isOnlyAway } from "@client/core/window/leaving";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { IconButton } from "@client/ui/buttons/IconButton";
import { ShownTextArea } from "@client/ui/inputs/ShownInput";
import { ColorPicker } from "@client/ui/pickers/ColorPicker";
import { themeColor } from "@client/ui/styles/colors";
import type { Keyword } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import { columnSpec } from "@model/schedule/row-fields";
import { columnValue, type RowValues, type Scene } from "@model/schedule/row-values";
import { estimatedTimeBreakdown } from "@model/schedule/time-breakdown";
import type { Group, Sheet, Strip } from "@model/schedule/types";
import { complexityWithPages, estimatedMinutes } from "@model/schedule/values";
import { type KeyboardEvent, useState } from "react";
import { NumberCell } from "../board/cells";
import { useBoardSettings, useDerived, useItem, useMayWrite, useScene } from "../views/use-item";
import { EditableFact, Fact, Section } from "./parts";
import { ChangeSetMenu, ResourceList, ResourceListItem } from "./resource-lists";

type Props = { readonly id: ParagraphId; readonly scene: Scene & { readonly values: RowValues } };

function Facts({ id, scene: { values, strip, derived } }: Props) {
  const { text } = useApp();
  const day = useDerived(derived["day-id"]);
  const fact = (col: Keyword, label: string) => (
    <EditableFact
      id={id}
      col={col}
      label={label}
      type={columnSpec(":strip", col)?.["edit-type"]}
      value={columnValue(values, col)}
    />
  );
  const sheetLabel = text("schedule/sheet", "Sheet");
  return (
    <Section>
      <div className="inspector-facts">
        <Fact label={sheetLabel}>
          <NumberCell id={id} label={sheetLabel} values={values} disabled={!strip} />
        </Fact>
        <Fact label={text("schedule/day", "Day")}>{day["day-number"] ?? "-"}</Fact>
        {fact(":ie", text("schedule/ie", "I/E"))}
        {fact(":time", text("schedule/time-of-day", "Time of Day"))}
        {fact(":script-day", text("schedule/script-day", "Script Day"))}
        {fact(":pages", text("schedule/pages", "Pages"))}
        {fact(":setup-time", text("schedule/setup-short", "Setup T."))}
        {fact(":shoot-duration", text("schedule/duration", "Duration"))}
        {fact(":shots", text("schedule/shots", "Shots"))}
        {fact(":screen-time", text("schedule/screen-short", "Screen T."))}
      </div>
    </Section>
  );
}

function Synopsis({ id, scene: { values, sheet, strip } }: Props) {
  const { dispatch, text } = useApp();
  // The script's synopsis shows again when the emptied field is left.
  const [isEmptied, setEmptied] = useState(false);
  const hasOwn = Boolean((strip ?? sheet)?.["scene-synopsis"]);
  const shown = isEmptied && !hasOwn ? "" : (values.synopsis ?? "");
  const label = text("schedule/synopsis", "Synopsis");
  return (
    <Section title={label}>
      <ShownTextArea
        className="field"
        aria-label={label}
        readOnly={!useMayWrite()}
        data-stored
        value={shown}
        onChange={({ target: { value } }) => {
          setEmptied(value === "");
          dispatch(event(":schedule/edit-field", { "strip-id": id, col: ":scene-synopsis", value }));
        }}
        onBlur={({ target }) => setEmptied(isOnlyAway(target) && isEmptied)}
      />
      <div className="flex gap2">
        {sheet?.["entry-id"] && (
          <SecondaryButton small onClick={event(":schedule/open-snapshot-section", { "strip-id": id })}>
            {text("schedule/open-in-script", "Open in Script")}
          </SecondaryButton>
        )}
        {Boolean(sheet?.["shot-list"]?.length) && (
          <SecondaryButton
            small
            onClick={event(":shot-list-mode/open-shot-modal", { "sheet-id": sheet?.id })}
          >
            {text("schedule/open-shot-list", "Open shot list")}
          </SecondaryButton>
        )}
      </div>
    </Section>
  );
}

const hoursText = (minutes: number) => formatMinutesHm(Math.round(minutes));

function Estimate({ id, scene: { sheet, strip } }: Props) {
  const { text } = useApp();
  const settings = useBoardSettings();
  const score = complexityWithPages(sheet, strip);
  const parts = estimatedTimeBreakdown(settings, score);
  const minutes = estimatedMinutes(settings, score);
  return (
    <Section>
      <div className="inspector-estimate">
        <div>
          <h3 className="inspector-caption">{text("schedule/complexity", "Complexity score")}</h3>
          <p>
            {hoursText(parts["base-minutes"])}
            <small>{` (${text("schedule/hours-a-page", "%1 hours/page", [parts["base-hours-rate"]])})`}</small>
          </p>
          {parts.multipliers.map((factor) => (
            <p key={factor.key}>
              {`+ ${hoursText(factor.minutes)}`}
              <small>{` (+${Math.trunc(100 * factor.value)}% - ${text(`schedule.factor/${factor.key.slice(1)}`, factor.description)})`}</small>
            </p>
          ))}
        </div>
        <div>
          <h3 className="inspector-caption">{text("schedule/estimated-hours", "Estimated hours")}</h3>
          <div className="flex-c gap2">
            <b className="f4 semibold">{hoursText(minutes)}</b>
            {useMayWrite() && (
              <IconButton
                icon=":phosphor/check"
                size={14}
                small
                background=":ui-off"
                tooltip={text("schedule/set-as-duration", "Set as duration")}
                onClick={event(":schedule/edit-field", {
                  "strip-id": id,
                  col: ":shoot-duration",
                  value: minutes,
                })}
              />
            )}
          </div>
        </div>
      </div>
    </Section>
  );
}

function GroupSection({ group }: { readonly group: Group }) {
  const { dispatch, text } = useApp();
  // Beside the view, so that a half-typed name is still there after a look at another strip.
  const setting = [":schedule/group-name", group.id];
  const stored = useQuery(":ui/setting-value", setting);
  const typed = typeof stored === "string" ? stored : undefined;
  const setTyped = (value?: string) => dispatch(event(":ui/set-value", { setting, value }));
  const inputId = `group-name-${group.id}`;
  const mayWrite = useMayWrite();
  const name = group.content?.t ?? "";
  const edit = () => {
    setTyped(name);
    dispatch(event(":ui.input/focus", { "element-id": inputId }));
  };
  const save = () => {
    dispatch(event(":schedule/update-group", { "group-id": group.id, content: typed }));
    setTyped();
  };
  const end = ({ key }: KeyboardEvent) => {
    if (key === "Enter") save();
    if (key === "Escape") setTyped();
  };
  const nameLabel = text("schedule/group-name", "Group name");
  return (
    <Section title={text("schedule/group", "Group")}>
      <div className="inspector-resource gap2">
        <ColorPicker
          horizontal
          noneButton={false}
          color={group.color}
          disabled={!mayWrite}
          onChange={(color) =>
            color &&
            dispatch(
              event(":schedule/update-group", { "group-id": group.id, color: `:${themeColor(color)}` }),
            )
          }
        />
        {typed === undefined || !mayWrite ? (
          <>
            <b className="semibold truncate flex-g1">{name}</b>
            {mayWrite && (
              <IconButton
                icon=":phosphor/note-pencil"
                size={14}
                small
                tooltip={text("schedule/edit-group", "Edit group")}
                onClick={edit}
              />
            )}
          </>
        ) : (
          <>
            <input
              id={inputId}
              className="bare-input schedule-input"
              placeholder={nameLabel}
              aria-label={nameLabel}
              value={typed}
              onChange={({ target }) => setTyped(target.value)}
              onKeyDown={end}
            />
            <SecondaryButton small onClick={save}>
              {text("save", "Save")}
            </SecondaryButton>
          </>
        )}
      </div>
    </Section>
  );
}

export function SceneInspector({ item }: { readonly item: Strip | Sheet }) {
  const { text } = useApp();
  const scene = useScene(item);
  const group = useItem(scene.strip?.["group-id"], ":schedule/group");
  const mayWrite = useMayWrite();
  const { "set-resource-id": mainId, "set-resource-ids": all = [], "resource-ids": ids = [] } = scene.derived;
  const setIds = [...new Set([...(mainId ? [mainId] : []), ...all])];
  return (
    <>
      <Facts id={item.id} scene={scene} />
      <Synopsis id={item.id} scene={scene} />
      <Estimate id={item.id} scene={scene} />
      {group && <GroupSection group={group} />}
      {setIds.length > 0 && (
        <Section title={text("schedule/set", "Set")}>
          {setIds.map((id, k) => (
            <div key={id} className={k > 0 ? "pl3" : undefined}>
              <ResourceListItem entity={item} id={id} mayBecomeMain={k > 0} />
            </div>
          ))}
          {mayWrite && <ChangeSetMenu entity={item} ids={setIds} />}
        </Section>
      )}
      <Section>
        <ResourceList entity={item} ids={ids} />
      </Section>
    </>
  );
}
