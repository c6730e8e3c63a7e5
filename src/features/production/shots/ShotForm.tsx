import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { RichTextLine } from "@client/ui/displays/RichTextLine";
import { CheckMark } from "@client/ui/inputs/Checkbox";
import { MenuButton } from "@client/ui/overlays/MenuButton";
import { Select } from "@client/ui/pickers/Select";
import { compareNames, type Keyword, lookup, setOf } from "@model/data";
import { caseLanguageIn } from "@model/document/case-language";
import { capitalsOf } from "@model/document/letter-case";
import { orderParagraphs } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { formatSceneNumber } from "@model/document/screenplay/scene-number";
import { linkedSceneId, sceneOfShot, sheetCastIds, shotAngles, shotTypes } from "@model/production/shots";
import { tagOfKind } from "@model/production/tags";
import { type Shot, shotOrder } from "@model/production/types";
import { sheetById } from "@model/schedule/document";
import { sceneNumberText } from "@model/schedule/lookups";
import type { ReactNode } from "react";
import { RecordField } from "../parts/RecordField";
import { useSceneEntries } from "../parts/SceneNavigator";
import { ShotImages } from "./ShotImages";

/** In a schedule a shot is shown for one of the sheets that share it. */
type Props = { readonly shot: Shot; readonly sheetId?: ParagraphId | undefined };

type TextProps = {
  readonly shot: Shot;
  readonly field: Keyword;
  readonly placeholder: string;
  readonly className: string;
  readonly isMultiline?: boolean;
};

export const ShotText = ({ shot, ...field }: TextProps) => (
  <RecordField {...field} id={shot.id} orderPath={shotOrder(shot["shot-list-id"] ?? "")} />
);

const Part = ({
  label,
  isWide,
  children,
}: {
  readonly label: string;
  readonly isWide?: boolean;
  readonly children: ReactNode;
}) => (
  <section aria-label={label} className={isWide ? "is-wide" : undefined}>
    <h3>{label}</h3>
    {children}
  </section>
);

function Cast({ shot, sheetId }: Props) {
  const { dispatch, text } = useApp();
  const document = useQuery(":breakdown-mode/analysed");
  const breakdown = useQuery(":breakdown-mode/analysis");
  const castTag = tagOfKind(useQuery(":production/ordered-tags"), ":tag/cast");
  const mayWrite = useQuery(":write-access?");
  const subjects = shot.subjects ?? setOf<ParagraphId>();
  const tagged = sheetId
    ? sheetCastIds({ document }, sheetId)
    : breakdown["nav-items"].get(sceneOfShot(breakdown, shot) ?? "")?.tags.get(castTag?.id ?? "")?.taggings;
  const cast = orderParagraphs({ document }, null, [...new Set([...(tagged ?? []), ...subjects])]).sort(
    (a, b) => compareNames(a.content?.t ?? "", b.content?.t ?? ""),
  );
  const toggle = (id: ParagraphId) =>
    dispatch(
      event(":shot-list-mode/set-shot-fields", {
        "shot-id": shot.id,
        fields: { subjects: subjects.has(id) ? subjects.delete(id) : subjects.add(id) },
      }),
    );
  if (cast.length === 0)
    return <p className="muted">{text("shot-list/no-cast", "No cast tagged in this scene")}</p>;
  return (
    <div className="shot-scroller">
      {cast.map(({ id, content }) => (
        <button
          key={id}
          type="button"
          className="production-row shot-subject"
          aria-pressed={subjects.has(id)}
          disabled={!mayWrite}
          onClick={() => toggle(id)}
        >
          <CheckMark status={subjects.has(id) ? ":checked" : ":unchecked"} />
          <span className="truncate">{content?.t}</span>
        </button>
      ))}
    </div>
  );
}

type ChoiceProps = {
  readonly shot: Shot;
  readonly field: "angle" | "shot-type";
  readonly label: string;
  readonly options: readonly string[];
};

function Choice({ shot, field, label, options }: ChoiceProps) {
  const { dispatch, text } = useApp();
  const choose = (value: unknown) =>
    dispatch(event(":shot-list-mode/set-shot-fields", { "shot-id": shot.id, fields: { [field]: value } }));
  return (
    <Part label={label}>
      <Select
        matchWidth
        triggerClass="production-select"
        aria-label={label}
        disabled={!useQuery(":write-access?")}
        noneLabel={text("none", "None")}
        entries={options.map((value) => ({ value, label: value }))}
        activeValue={shot[field]}
        onSelect={({ value }) => choose(value)}
        onClear={() => choose(null)}
      />
    </Part>
  );
}

function CoveredParagraph({ id }: { readonly id: ParagraphId }) {
  const { text } = useApp();
  const paragraph = useQuery(":paragraph-raw", id);
  const language = useQuery(":document/language");
  if (!paragraph?.content)
    return <i className="muted">{text("shot-list/paragraph-removed", "Paragraph removed")}</i>;
  return (
    <p data-kind={paragraph.kind} lang={caseLanguageIn(paragraph, language)}>
      <RichTextLine value={paragraph.content} />
    </p>
  );
}

/** For a shot whose scene is gone. */
function SceneChoice({ shot }: Props) {
  const { dispatch, text } = useApp();
  const choose = (id: ParagraphId) =>
    dispatch(
      event(":shot-list-mode/set-shot-fields", {
        "shot-id": shot.id,
        fields: { "scene-id": id, "paragraph-ids": [id] },
      }),
    );
  return (
    <Select
      matchWidth
      triggerClass="production-select"
      aria-label={text("scene", "Scene")}
      disabled={!useQuery(":write-access?")}
      entries={useSceneEntries(false)}
      activeLabel={text("production/scene-placeholder", "Scene...")}
      onSelect={({ value }) => choose(String(value))}
    />
  );
}

function ScriptContext({ shot }: Props) {
  const { dispatch } = useApp();
  const sceneId = sceneOfShot(useQuery(":breakdown-mode/analysis"), shot);
  const scene = useQuery(":paragraph-raw", sceneId ?? "");
  const language = useQuery(":document/language");
  const format = useQuery(":document/format");
  const ids = shot["paragraph-ids"] ?? [];
  const page = useQuery(":analysis/page-label", ids[0] ?? "");
  const number = scene?.["scene-number"];
  const show = (id: ParagraphId) => {
    dispatch(event(":shot-list-mode/close-shot-modal"));
    dispatch(event(":production/go-to-scene", { "scene-id": id }));
  };
  return (
    <div className="shot-context">
      {!sceneId && <SceneChoice shot={shot} />}
      {scene && (
        <button type="button" onClick={() => show(scene.id)}>
          {number && `${formatSceneNumber(number, lookup(format.elements, ":scene"))} - `}
          {capitalsOf(scene, language)}
          {page !== undefined && ` p.${page}`}
        </button>
      )}
      <div className="shot-scroller">
        {ids
          .filter((id) => id !== scene?.id)
          .map((id) => (
            <CoveredParagraph key={id} id={id} />
          ))}
      </div>
    </div>
  );
}

/** A schedule doesn't hold the script's text. */
function SheetContext({ sheetId }: Props) {
  const sheet = sheetById({ document: useQuery(":breakdown-mode/analysed") }, sheetId);
  return (
    <div className="shot-context">
      <b>{[sceneNumberText(sheet), sheet?.["scene-heading"]?.toUpperCase()].filter(Boolean).join(" - ")}</b>
      <p>{sheet?.["scene-synopsis"] ?? sheet?.synopsis}</p>
    </div>
  );
}

function MoreMenu({ shot }: Props) {
  const { text } = useApp();
  const linkedId = linkedSceneId(useQuery(":breakdown-mode/analysis"), shot);
  const own = { "shot-id": shot.id };
  return (
    <MenuButton
      size={16}
      small
      disabled={!useQuery(":write-access?")}
      tooltip={{ label: text("more", "More"), placement: ":bottom" }}
      items={[
        linkedId !== undefined &&
          linkedId !== shot["scene-id"] && {
            label: text("shot-list/update-scene", "Update scene"),
            icon: ":ui/reload",
            "on-click": event(":shot-list-mode/update-shot-scene!", own),
          },
        {
          label: text("shot-list/delete", "Delete shot"),
          icon: ":phosphor/trash",
          "label-color": ":red-70",
          "icon-color": ":red-70",
          "on-click": event(":shot-list-mode/confirm-delete-shot", own),
        },
      ]}
    />
  );
}

export function ShotForm(props: Props) {
  const { text } = useApp();
  const { shot, sheetId } = props;
  const textPart = (field: Keyword, label: string, isWide = false) => (
    <Part label={label} isWide={isWide}>
      <ShotText shot={shot} field={field} isMultiline className="field" placeholder={label} />
    </Part>
  );
  return (
    <div className="shot-form">
      <ShotImages shot={shot} />
      {textPart(":content", text("notes", "Notes"), true)}
      <Part label={text("cast", "Cast")} isWide>
        <Cast {...props} />
      </Part>
      <Choice shot={shot} field="angle" label={text("shot-list/angle", "Angle")} options={shotAngles} />
      {textPart(":equipment", text("shot-list/equipment", "Equipment"))}
      <Choice shot={shot} field="shot-type" label={text("shot-list/type", "Type")} options={shotTypes} />
      {textPart(":movement", text("shot-list/movement", "Movement"))}
      <Part label={text("shot-list/context", "Context")} isWide>
        {sheetId ? <SheetContext {...props} /> : <ScriptContext {...props} />}
      </Part>
      <footer className="is-wide">
        <MoreMenu shot={shot} />
      </footer>
    </div>
  );
}
