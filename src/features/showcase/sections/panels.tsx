/*
 * Renders one page of sample panels: an accordion, a checkbox group, message boxes, a hint, two
 * upload zones, a spinner and an empty state. The ticks and the collapsed state of the group are
 * not held in the component. They are read with queries, and the group's handlers return events
 * aimed at the same keys, so the setting and flag names in both places must stay equal.
 */
import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { EmptyState } from "@client/ui/displays/EmptyState";
import { SpinnerPanel } from "@client/ui/displays/SpinnerPanel";
import { Icon } from "@client/ui/icons/Icon";
import { CheckboxGroup } from "@client/ui/inputs/Checkbox";
import { ImageUpload } from "@client/ui/inputs/ImageUpload";
import { Accordion } from "@client/ui/lists/Accordion";
import { InfoBubble } from "@client/ui/overlays/InfoBubble";
import { type Keyword, setOf, type ValueSet } from "@model/data";
import { did, Sample } from "../samples/Sample";

export const title = "Panels";
export const place = 130;
export const columns = 12;

export default function Panels() {
  const { dispatch } = useApp();
  // Safe: only the group below writes there.
  const checked = (useQuery(":ui/setting-value", ":sample/checked") ??
    setOf([":replies"])) as ValueSet<Keyword>;
  // A flag without a value becomes false here, so the group starts expanded. It is the same flag
  // that onCollapse toggles below.
  const isHidden = Boolean(useQuery(":ui/toggled?", ":sample/hidden?"));
  // Builds both upload samples, so they differ in label and state alone. Leaving out `disabled`
  // gives the muted, active look. Of the dropped file just the name is used here, handed to `did`
  // and dispatched; the content is not read.
  const zone = (label: string, disabled?: boolean) => (
    <ImageUpload
      aria-label={label}
      disabled={disabled}
      className={`flex-cc gap2 h3 ba b--dashed br2 f7 ${disabled ? "strong-muted o-70" : "muted"}`}
      dragOverClass="b--primary bg-primary-wash"
      dragOutClass="b--dark-ui-off"
      onUpload={(file) => dispatch(did(file.name))}
    >
      <Icon icon=":cards/image" size={16} noColor />
      {label}
    </ImageUpload>
  );
  return (
    <div className="samples is-wide">
      <Sample name="Accordion" isColumn>
        <Accordion
          settingFlag=":sample/section"
          sections={[
            [{ label: "Page", subtitle: "Letter, Courier Prime" }, "Margins and paper."],
            [{ label: "Numbers", "beta?": true }, "Scenes, pages and dialogue."],
          ]}
        />
      </Sample>
      <Sample name="Group" isColumn>
        <CheckboxGroup
          parentLabel=":mail"
          checked={checked}
          hidden={isHidden}
          toggles={[
            { label: ":replies", description: "Replies to me" },
            { label: ":mentions", description: "Mentions" },
          ]}
          onToggle={(_, labels, isOn) => {
            // The new value is built from the whole current set, because the event below replaces
            // the setting and does not merge into it. With :replies ticked, turning on :mentions
            // gives both labels; turning off :replies instead leaves an empty set. An empty set is
            // not nullish, so the `??` default above does not tick :replies again.
            const value = setOf(
              isOn ? [...checked, ...labels] : [...checked].filter((label) => !labels.has(label)),
            );
            // The event is returned for the group to send, unlike in the upload zone, which calls
            // dispatch itself.
            return event(":ui/set-value", { setting: ":sample/checked", value });
          }}
          onCollapse={() => event(":ui/toggle", { flag: ":sample/hidden?" })}
        />
      </Sample>
      <Sample name="Boxes" isColumn>
        <p className="message-box pv2 f7 bg-info-wash info-ink">Free during the private beta.</p>
        <p className="message-box pv2 f7 bg-warning-wash warning-ink">Going offline may lead to data loss.</p>
        <p className="message-box pv2 f7 bg-error-wash error-ink">Wrong one-time-password</p>
      </Sample>
      <Sample name="Hint" isColumn>
        <InfoBubble title="Snapshots keep your past" guideUrl="/help" dismissId=":sample/hint">
          Any of them can become a draft again.
        </InfoBubble>
      </Sample>
      <Sample name="Upload" isColumn>
        {zone("Drop or choose a picture")}
      </Sample>
      <Sample name="No upload" isColumn>
        {zone("Only authors add pictures", true)}
      </Sample>
      <Sample name="Busy">
        <SpinnerPanel />
      </Sample>
      <EmptyState icon=":sidebar/stash" title="Nothing stashed yet.">
        Cut scenes wait here until you need them.
      </EmptyState>
    </div>
  );
}
