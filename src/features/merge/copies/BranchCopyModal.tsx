import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { InfoButton } from "@client/ui/buttons/InfoButton";
import { SegmentedGrid } from "@client/ui/buttons/SegmentedGrid";
import { AvatarStack } from "@client/ui/displays/AvatarStack";
import { SettingRow, SettingSwitch } from "@client/ui/displays/SettingRow";
import { useForm } from "@client/ui/forms";
import { Icon } from "@client/ui/icons/Icon";
import { Checkbox } from "@client/ui/inputs/Checkbox";
import { DialogButtons } from "@client/ui/overlays/DialogButtons";
import { InfoBubble } from "@client/ui/overlays/InfoBubble";
import { Modal } from "@client/ui/overlays/Modal";
import { SaveButton } from "@client/ui/overlays/SaveButton";
import { ContactSelect } from "@client/ui/pickers/ContactSelect";
import { BeatSelect, NotesSelect } from "@client/ui/pickers/ParagraphSelect";
import { usePending } from "@client/ui/use-pending";
import { givenRoles } from "@features/sharing/roles";
import { RoleSelect } from "@features/sharing/share-parts";
import { type BranchCopyForm, COPY_NAME_ID } from "@features/snapshots/taking/taking";
import { setOf } from "@model/data";
import { nameOfBeat } from "@model/document/paragraph-text";
import { useLayoutEffect, useRef } from "react";
import { COPY_ADVICE, CopyAdvice } from "./CopyAdvice";
import { copyForm, copyModal } from "./copy-events";

type Field = keyof BranchCopyForm;

const close = event(":drafts/close-alt-draft-modal");
const create = event(":drafts/fork", {});

function useCopyForm() {
  const { dispatch } = useApp();
  const form: BranchCopyForm = useForm(copyForm) ?? {};
  return {
    form,
    set: <Key extends Field>(key: Key, value: BranchCopyForm[Key]) =>
      dispatch(event(":forms/set-field", { form: copyForm, key: `:${key}`, value })),
    members: (key: Field) => ({
      onAdd: (item: unknown) => dispatch(event(":forms/add", { form: copyForm, key: `:${key}`, item })),
      onRemove: (item: unknown) => dispatch(event(":forms/rem", { form: copyForm, key: `:${key}`, item })),
    }),
  };
}

type ChoiceProps<Value> = {
  readonly label: string;
  readonly description?: string;
  readonly info?: string;
  readonly options: readonly (readonly [label: string, value: Value] | false)[];
  readonly active: Value;
  readonly onChange: (value: Value) => void;
};

function ChoiceRow<Value>({ label, description, info, options, ...choice }: ChoiceProps<Value>) {
  const items = options.flatMap((option) => (option ? [{ label: option[0], value: option[1] }] : []));
  const title = (
    <span className="flex-c gap1">
      {label}
      {info && <InfoButton label={info} />}
    </span>
  );
  return (
    <SettingRow label={title} description={description}>
      <SegmentedGrid aria-label={label} items={items} {...choice} />
    </SettingRow>
  );
}

function Visibility() {
  const { text } = useApp();
  const { form, set } = useCopyForm();
  const [only, second] = form["visible-content"] ?? [];
  return (
    <ChoiceRow<":script" | ":beats" | ":both">
      label={text("branch-copy/visibility", "Visibility")}
      info={text(
        "branch-copy/visibility-info",
        "Sharing only the Beats also includes the Script, but hides it from invited collaborators by default. Collaborators can still affect the Script by adding/removing Beats from the board.",
      )}
      options={[
        [text("script", "Script"), ":script"],
        [text("beats", "Beats"), ":beats"],
        [text("both", "Both"), ":both"],
      ]}
      active={only && !second ? only : ":both"}
      onChange={(part) =>
        set("visible-content", setOf(part === ":both" ? ([":script", ":beats"] as const) : [part]))
      }
    />
  );
}

function Content() {
  const { text } = useApp();
  const { form, set, members } = useCopyForm();
  const {
    "script-content": scope = ":all",
    "note-inclusion": notes = ":all",
    "focus-beat-ids": beatIds,
  } = form;
  const hasBeats = Boolean(useQuery(":outline/beat-order")?.length);
  const hasNotes = Boolean(useQuery(":notes/ids")?.length);
  const [all, beat, custom] = [text("all", "All"), text("beat", "Beat"), text("custom", "Custom")];
  return (
    <div className="branch-choices">
      <ChoiceRow<typeof scope>
        label={text("branch-copy/script-content", "Script content")}
        description={text("branch-copy/which-parts", "Which parts to include?")}
        options={[[all, ":all"], Boolean(beatIds) && hasBeats && [beat, ":beat"], [custom, ":custom"]]}
        active={scope}
        onChange={(value) => set("script-content", value)}
      />
      {scope === ":beat" && beatIds && (
        <BeatSelect
          pickOne
          chosen={beatIds}
          {...members("focus-beat-ids")}
          onAdd={(id) => set("focus-beat-ids", setOf([id]))}
        />
      )}
      {scope === ":custom" && <Visibility />}
      {scope !== ":all" && hasNotes && (
        <ChoiceRow<typeof notes>
          label={text("notes", "Notes")}
          options={[
            [all, ":all"],
            [scope === ":beat" ? beat : custom, ":custom"],
            [text("none", "None"), ":none"],
          ]}
          active={notes}
          onChange={(value) => set("note-inclusion", value)}
        />
      )}
      {scope === ":custom" && notes === ":custom" && (
        <NotesSelect chosen={form["excluded-notes"] ?? setOf()} {...members("excluded-notes")} />
      )}
    </div>
  );
}

function ScriptStep({ isComplete }: { readonly isComplete: boolean }) {
  const { dispatch, text } = useApp();
  const { form, set } = useCopyForm();
  const name = text("branch-copy/name", "Name of branch copy...");
  // Who is alone in the script has nobody to choose. A private copy doesn't tell who has the main draft.
  const isOfOpenDraft = form["draft-id"] === useQuery(":edited-draft/id");
  const isAlone = useQuery(":current-draft/collab-accounts")?.length === 1 && isOfOpenDraft;
  const goOn = () => (isAlone ? dispatch(create) : set("step", ":collab"));
  return (
    <>
      <InfoBubble
        dismissId={COPY_ADVICE}
        title={text(
          "branch-copy/shared-info-title",
          "You are creating a Branch Copy to share with collaborators.",
        )}
      >
        <CopyAdvice />
      </InfoBubble>
      <input
        id={COPY_NAME_ID}
        className="field ph2p5"
        autoComplete="off"
        maxLength={2000}
        aria-label={name}
        placeholder={name}
        defaultValue={form.description}
        onChange={({ target }) => set("description", target.value)}
        onKeyDown={({ key }) => key === "Enter" && isComplete && goOn()}
      />
      <div>
        <SettingSwitch
          label={text("branch-copy/mark-changes", "Start marking changes")}
          on={!form["no-change-marks?"]}
          onClick={() => set("no-change-marks?", !form["no-change-marks?"])}
        />
        <SettingSwitch
          label={text("branch-copy/include-comments", "Include Main Draft comments")}
          on={Boolean(form["include-comments?"])}
          onClick={() => set("include-comments?", !form["include-comments?"])}
        />
      </div>
      <Content />
    </>
  );
}

function Invitees() {
  const { text } = useApp();
  const { form, set, members } = useCopyForm();
  const projectId = useQuery(":project/current-id");
  const permission = text("branch-copy/permission", "Permission");
  return (
    <>
      <SettingRow label={permission}>
        <RoleSelect
          role={form.role ?? "author"}
          offered={givenRoles}
          label={permission}
          align=":right"
          onChange={(role) => set("role", role)}
        />
      </SettingRow>
      <div className="copy-invitees">
        {/* biome-ignore lint/a11y/noLabelWithoutControl: the box is a button */}
        <label className="flex-c gap2">
          <Checkbox
            status={form["revoke-self?"] ? ":unchecked" : ":checked"}
            onClick={() => set("revoke-self?", !form["revoke-self?"])}
          />
          {text("branch-copy/add-myself", "Add myself")}
        </label>
        <ContactSelect chosen={[...(form.invitees ?? [])]} projectId={projectId} {...members("invitees")} />
      </div>
      <textarea
        className="field"
        rows={4}
        maxLength={10_000}
        aria-label={text("branch-copy/message", "Message to collaborators")}
        placeholder={text("branch-copy/message-placeholder", "Message to collaborators...")}
        defaultValue={form["welcome-notes"]}
        onChange={({ target }) => set("welcome-notes", target.value)}
      />
    </>
  );
}

function CollaboratorsStep() {
  const { text } = useApp();
  const { form, set } = useCopyForm();
  const [beatId = ""] = form["script-content"] === ":beat" ? (form["focus-beat-ids"] ?? []) : [];
  const beat = useQuery(":paragraph-raw", beatId);
  const accountIds = useQuery(":current-draft/collab-accounts") ?? [];
  const isCustom = Boolean(form["custom-collaborators?"]);
  const label = text("collaborators", "Collaborators");
  return (
    <>
      {beat && (
        <p className="flex-c gap2 medium">
          <Icon icon=":beats/beat" size={16} />
          {nameOfBeat(beat) || text("untitled", "Untitled")}
        </p>
      )}
      <div className="branch-choices">
        <SettingRow
          label={label}
          description={text("branch-copy/choose-people", "Choose people with access")}
        >
          <div className="flex-c flex-wrap justify-end gap3">
            {!isCustom && accountIds.length > 1 && <AvatarStack accountIds={accountIds} />}
            <SegmentedGrid
              aria-label={label}
              items={[
                { label: text("everyone", "Everyone"), value: false },
                { label: text("custom", "Custom"), value: true },
              ]}
              active={isCustom}
              onChange={(value) => set("custom-collaborators?", value)}
            />
          </div>
        </SettingRow>
        {isCustom && <Invitees />}
      </div>
    </>
  );
}

function CopyForm() {
  const { text } = useApp();
  const { form, set } = useCopyForm();
  const isSending = usePending(":drafts/fork");
  const isLastStep = form.step === ":collab";
  const isComplete = form["script-content"] !== ":beat" || Boolean(form["focus-beat-ids"]?.size);
  const fields = useRef<HTMLDivElement>(null);
  // The field or button that had the keyboard has gone with its step. An Enter that goes on here chooses nothing else.
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each step
  useLayoutEffect(() => {
    fields.current?.querySelector<HTMLElement>('input, [aria-pressed="true"]')?.focus();
  }, [isLastStep]);
  return (
    <div className="dialog-card copy-dialog f6">
      <h2 id="copy-dialog-title" className="dialog-title is-bold">
        {text("drafts/shared-copy", "Share Copy With Collaborators")}
      </h2>
      <div ref={fields} className="copy-fields">
        {isLastStep ? <CollaboratorsStep /> : <ScriptStep isComplete={isComplete} />}
      </div>
      <DialogButtons>
        {isLastStep ? (
          <SaveButton
            key="create"
            loading={isSending}
            onClick={event(":contacts/when-named", { then: create })}
          >
            {text("create", "Create")}
          </SaveButton>
        ) : (
          <SaveButton
            iconRight=":arrow/right"
            loading={isSending}
            disabled={!isComplete}
            onClick={() => set("step", ":collab")}
          >
            {text("branch-copy/select-collaborators", "Select collaborators")}
          </SaveButton>
        )}
        {isLastStep && (
          <SecondaryButton icon=":arrow/left" onClick={() => set("step", ":script")}>
            {text("back", "Back")}
          </SecondaryButton>
        )}
        <SecondaryButton onClick={close}>{text("cancel", "Cancel")}</SecondaryButton>
      </DialogButtons>
    </div>
  );
}

export const BranchCopyModal = () => (
  <Modal open={copyModal} shadowEvent={close} aria-labelledby="copy-dialog-title">
    <CopyForm />
  </Modal>
);
