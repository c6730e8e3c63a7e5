/*
 * Lists the other wordings of one paragraph, either its own alternates or those of one AI edit
 * session, and lets a writer add, choose, vary or remove them. A stored setting picks the session,
 * and that choice runs down through the components: it decides which list is read, which actions
 * an entry has, whether changes are marked and whether the instruction field appears. The buttons
 * only dispatch events; the new wordings come back through the queries.
 */
import { type AppEvent, event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { ParagraphField } from "@client/page/paragraphs/ParagraphField";
import { useParagraphPointer } from "@client/page/paragraphs/paragraph-pointer";
import { changemarkDecorationAttrs } from "@client/richtext/marks/change-marks";
import { StaticText } from "@client/richtext/StaticText";
import { PrimaryButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { IconButton } from "@client/ui/buttons/IconButton";
import type { IconId } from "@client/ui/icons/Icon";
import { TextArea } from "@client/ui/inputs/TextArea";
import { MenuButton } from "@client/ui/overlays/MenuButton";
import { useOpen } from "@client/ui/overlays/open-flag";
import { classes } from "@client/ui/styles/colors";
import { useAnswers } from "@client/ui/use-answers";
import {
  aiAltInstruction,
  alternatesOrder,
  altPresets,
  type EditSession,
} from "@model/alternates/alternates";
import { getIn } from "@model/data";
import { markParagraphDiff } from "@model/diff/text-diff";
import { caseLanguageIn } from "@model/document/case-language";
import { paragraphFormat } from "@model/document/document-format";
import type { Paragraph } from "@model/document/paragraph";
import { emptyRichText, type RichText } from "@model/document/rich-text";
import { plainParagraph } from "@model/operations/text/strip-change-marks";
import { useMemo } from "react";
import { hiddenMarksFlag, PROMPT_FIELD_ID, PROMPT_SETTING, sessionsOf, tabSetting } from "./edit-sessions";
import { PanelBar } from "./PanelBar";
import { shownTexts } from "./versions";

/**
 * An undefined session stands for the tab with the paragraph's own alternates, and the components
 * below branch on that.
 */
type OnTab = { readonly parent: Paragraph; readonly session: EditSession | undefined };
type EntryProps = OnTab & { readonly alternate: Paragraph };

/**
 * The status is asked for by the kind of request, with no paragraph named, so a pending edit also
 * holds back these buttons in the panel of another paragraph.
 */
const useIsEditing = (): boolean =>
  Boolean(getIn(useQuery(":mutation-status", ":open-ai/alts-edit"), [":pending?"]));

/**
 * A new alternate starts with the paragraph's present text, or with empty text if it has none.
 */
const adding = ({ id, content = emptyRichText }: Paragraph) =>
  event(":alts/create", { "paragraph-id": id, content });

const Tool = (props: {
  readonly icon: IconId;
  readonly label: string;
  readonly click: AppEvent;
  readonly disabled?: boolean;
}) => (
  <IconButton
    icon={props.icon}
    size={14}
    small
    disabled={props.disabled}
    tooltip={{ label: props.label, placement: ":bottom" }}
    onClick={props.click}
  />
);

function Actions({ parent, session, alternate }: EntryProps) {
  const { text } = useApp();
  const isBusy = useIsEditing();
  const choice = { "paragraph-id": parent.id, "alt-id": alternate.id, "from-session?": Boolean(session) };
  // Here `paragraph-id` is the alternate and the paragraph is its parent, whereas in `choice` the
  // same key is the paragraph. Swapping the two would ask for the removal of the paragraph itself.
  const removal = { "paragraph-id": alternate.id, "parent-id": parent.id, "session-id": session?.id };
  // Without a session this is undefined, which hides the three buttons below that need one. Two of
  // them ask for a new AI edit based on this alternate, so they wait while another is pending.
  const varying = session && {
    "paragraph-id": parent.id,
    "session-id": session.id,
    "variation-alt-id": alternate.id,
  };
  return (
    <span className="wording-actions ml-auto">
      <Tool
        icon=":phosphor/thumbs-up"
        label={text("alts/switch", "Switch into document")}
        click={event(":alts/switch-into-document", choice)}
      />
      <Tool icon=":ui/trash" label={text("remove", "Remove")} click={event(":alts/remove", removal)} />
      {varying && (
        <>
          <Tool
            icon=":elements/alternate"
            label={text("alts/save", "Save as alt")}
            click={event(":alts/switch-into-document", { ...choice, "save-alt?": true })}
          />
          <Tool
            icon=":ui/sparkle"
            label={text("alts/better", "Make it better")}
            disabled={isBusy}
            click={event(":alts/ai-edit", { ...varying, "better?": true })}
          />
          <Tool
            icon=":ui/reload"
            label={text("alts/vary", "Generate a variation")}
            disabled={isBusy}
            click={event(":alts/ai-edit", varying)}
          />
        </>
      )}
    </span>
  );
}

/**
 * The reading view of a session's alternate, with its differences from the session's first text
 * marked.
 */
function MarkedText({
  parent,
  alternate,
  initial,
}: Omit<EntryProps, "session"> & { readonly initial: RichText }) {
  const { dispatch } = useApp();
  // Both sides of the comparison are built from the alternate, one with the initial text put in as
  // its content, so they differ in wording and not in the kind of paragraph. Comparing again is
  // needed only when one of the two texts changes, hence the memo.
  const content = useMemo(
    () =>
      markParagraphDiff({ ...alternate, content: initial }, plainParagraph(alternate)).content ??
      emptyRichText,
    [alternate, initial],
  );
  // Pressing on the text asks to toggle the marks. Once they are hidden, `Entry` draws the
  // writable text in place of this one, so a press here is also the way to start editing.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the bar has a button for the same
    <div
      className="wording-text"
      onMouseDown={() => dispatch(event(":alts/toggle-mark-changes", { "paragraph-id": parent.id }))}
    >
      <StaticText content={content} decorations={{ changemarks: changemarkDecorationAttrs(content) }} />
    </div>
  );
}

function WritableText({ parent, session, alternate }: EntryProps) {
  // Keeps the same path between renders for as long as the ids stay the same, because both the
  // pointer handlers and the fields receive it.
  const orderPath = useMemo(() => alternatesOrder(parent.id, session?.id), [parent.id, session?.id]);
  const mayWrite = useQuery(":write-access?");
  const pointer = useParagraphPointer({ id: alternate.id, orderPath });
  // There is one field for each text that `shownTexts` names. Readers without write access get the
  // same fields, set to read-only.
  return (
    <div id={`p${alternate.id}`} data-paragraph-id={alternate.id} className="wording-text" {...pointer}>
      {shownTexts(alternate).map((key) => (
        <div key={key} data-field-area={`:${key}`}>
          <ParagraphField
            orderPath={orderPath}
            paragraph={alternate}
            field={`:${key}`}
            isReadOnly={!mayWrite}
            hideComments
          />
        </div>
      ))}
    </div>
  );
}

function Entry(props: EntryProps) {
  const { text } = useApp();
  const { parent, session, alternate } = props;
  const format = useQuery(":document/format");
  // Upper case follows the format of the parent, whose place the wording would take, while the
  // language below is worked out from the alternate itself.
  const isUpperCase = paragraphFormat(format, parent)["upper-case?"];
  const hidesMarks = useOpen(hiddenMarksFlag(parent.id, session?.id));
  // This is false while marks are hidden, and undefined outside a session or when the session has
  // no initial text. In all these cases the entry falls back to the writable text.
  const initial = !hidesMarks && session?.["initial-richtext"];
  // An alternate made with a preset shows the label of that preset, and otherwise the typed prompt
  // if there is one. The preset's id loses its colon to form the text key, so `:x` looks up
  // `alts/x`.
  const preset = aiAltInstruction(alternate.pattern);
  return (
    <li
      className={classes("wording", isUpperCase && "is-upper-case")}
      lang={caseLanguageIn(alternate, format.language)}
    >
      <header>
        {preset && <span className="semibold">{text(`alts/${preset.id.slice(1)}`, preset.label)}</span>}
        {!preset && typeof alternate.prompt === "string" && (
          <span className="blue-70 truncate">{alternate.prompt}</span>
        )}
        {useQuery(":write-access?") && <Actions {...props} />}
      </header>
      {initial ? (
        <MarkedText parent={parent} alternate={alternate} initial={initial} />
      ) : (
        <WritableText {...props} />
      )}
    </li>
  );
}

function Instruction({ parent, session }: { readonly parent: Paragraph; readonly session: EditSession }) {
  const { text } = useApp();
  const isBusy = useIsEditing();
  // The instruction is kept in a setting that the text area below writes to. The event to run it
  // carries only the two ids, so its handler has to take the words from that setting.
  const typed = useQuery(":ui/setting-value", PROMPT_SETTING);
  // A setting that was never written counts as blank, just like one that holds only spaces.
  const isBlank = typeof typed !== "string" || typed.trim() === "";
  const inSession = { "paragraph-id": parent.id, "session-id": session.id };
  const run = event(":alts/ai-edit", inSession);
  // A preset sends its own pattern with the ids of the session, so it can be chosen while the
  // field is empty.
  const presets = altPresets.map(({ id, label }) => ({
    label: text(`alts/${id.slice(1)}`, label),
    "on-click": event(":alts/ai-edit", { ...inSession, pattern: id }),
  }));
  return (
    <div className="alts-instruction">
      <TextArea
        id={PROMPT_FIELD_ID}
        target={PROMPT_SETTING}
        noAutoFocus
        disabled={isBusy}
        maxLength={4000}
        aria-label={text("alts/instruction", "Instruction")}
        placeholder={text("alts/placeholder", "Can you remove the filler words?")}
        keymap={{ "S-Enter": run, "M-Enter": run }}
      />
      <div className="flex-c gap2">
        <PrimaryButton small loading={isBusy} disabled={isBlank} onClick={run}>
          {text("alts/ai-edit", "AI Edit")}
        </PrimaryButton>
        <MenuButton
          label={text("alts/presets", "Presets")}
          icon=":caret/down"
          size={10}
          disabled={isBusy}
          popoverFlag=":alts/presets-menu"
          anchorCorner="bottom left"
          menuCorner="top left"
          autoFlip
          compact
          items={presets}
        />
      </div>
    </div>
  );
}

function Bar({ parent, session, isEmpty }: OnTab & { readonly isEmpty: boolean }) {
  const { text } = useApp();
  const mayWrite = useQuery(":write-access?");
  const hasAssistant = useQuery(":ai/enabled?");
  const hidesMarks = useOpen(hiddenMarksFlag(parent.id, session?.id));
  const at = { "paragraph-id": parent.id };
  const alts = text("alts", "Alts");
  // The tab for the paragraph's own alternates has the id null. A missing session gives undefined,
  // which is turned into null for the comparison, as otherwise that tab would never be shown as
  // active.
  const tabs = [{ id: null, label: alts }, ...sessionsOf(parent)].map(({ id, label }) => ({
    label,
    "select?": true,
    "active?": id === (session?.id ?? null),
    "on-click": event(":alts/set-tab", { ...at, "session-id": id }),
  }));
  // The switch for marks belongs to sessions, since only they have a first text to compare with,
  // and it is disabled when no alternate is listed. Adding an alternate by hand is offered only
  // outside a session.
  return (
    <PanelBar>
      <MenuButton
        label={session?.label ?? alts}
        labelClass="semibold mr1"
        fontSize="f6"
        icon=":caret/down"
        size={10}
        anchorCorner="bottom left"
        menuCorner="top left"
        items={tabs}
      />
      <span className="ml-auto" />
      {session && (
        <IconButton
          icon=":snapshots/mark-changes"
          size={14}
          small
          active={!hidesMarks}
          disabled={isEmpty}
          tooltip={{
            label: hidesMarks ? text("alts/mark", "Mark Changes") : text("alts/hide", "Hide Changes"),
            placement: ":bottom",
          }}
          onClick={event(":alts/toggle-mark-changes", at)}
        />
      )}
      {mayWrite && hasAssistant && (
        <Tool
          icon=":ui/magic_wand"
          label={text("alts/new-session", "New AI edit session")}
          click={event(":alts/add-ai-edit-session", { ...at, "force?": true })}
        />
      )}
      {mayWrite && !session && (
        <Tool icon=":ui/plus" label={text("alts/add", "Add alt")} click={adding(parent)} />
      )}
    </PanelBar>
  );
}

export function AlternatesPanel({ parent }: { readonly parent: Paragraph }) {
  const { text } = useApp();
  const mayWrite = useQuery(":write-access?");
  const sessionId = useQuery(":ui/setting-value", tabSetting(parent.id));
  // If the setting names a session that the paragraph does not have, nothing is found and the
  // panel shows the paragraph's own alternates.
  const session = sessionsOf(parent).find(({ id }) => id === sessionId);
  // The alternates of all sessions share one list on the paragraph, so those of other sessions are
  // filtered out by their session id. Ids without an answer are dropped first, because the second
  // filter reads a field of each alternate.
  const alternates = useAnswers(":paragraph-raw", (session ? parent["session-alts"] : parent.alts) ?? [])
    .filter((alternate) => alternate !== undefined)
    .filter((alternate) => !session || alternate["session-id"] === session.id);
  return (
    <>
      <Bar parent={parent} session={session} isEmpty={alternates.length === 0} />
      <div id="alts-container" className="paragraph-panel-body">
        {session?.["initial-richtext"] && (
          <div className="wording-text is-initial">
            <StaticText content={session["initial-richtext"]} />
          </div>
        )}
        <ol>
          {alternates.map((alternate) => (
            <Entry key={alternate.id} parent={parent} session={session} alternate={alternate} />
          ))}
        </ol>
        {!session && alternates.length === 0 && (
          <div className="flex-col items-center gap2 pv3p5">
            <p className="i muted f7">{text("alts/none", "This paragraph has no alts.")}</p>
            {mayWrite && (
              <SecondaryButton small onClick={adding(parent)}>
                {text("alts/add-first", "Add Alt")}
              </SecondaryButton>
            )}
          </div>
        )}
      </div>
      {session && mayWrite && <Instruction parent={parent} session={session} />}
    </>
  );
}
