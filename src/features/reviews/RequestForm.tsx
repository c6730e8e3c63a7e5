/*
 * The dialog for requesting a review: what is shared, the script's details, a message and the way
 * of delivery. The settings are an unsent request kept in the state, and the controls amend it
 * through one set-settings event, so the parts keep no copy. The form is a separate record with
 * the selected paragraphs, the errors and a waiting flag. Sending is a bare create event without
 * data from here, and problems come back through the form's errors and the mutation's status.
 */
import { event } from "@client/core/loop/events";
import { displayTitle } from "@client/core/records/script-records";
import { useMay } from "@client/core/views/use-may";
import { useApp, useQuery } from "@client/core/views/view";
import { useEditedScript } from "@client/page/use-script";
import { PrimaryButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { RadioChoices } from "@client/ui/buttons/CheckButton";
import { SegmentedGrid } from "@client/ui/buttons/SegmentedGrid";
import { Pill } from "@client/ui/displays/Pill";
import { Icon } from "@client/ui/icons/Icon";
import { Switch } from "@client/ui/inputs/Switch";
import { TextArea } from "@client/ui/inputs/TextArea";
import { DialogButtons } from "@client/ui/overlays/DialogButtons";
import { usePending } from "@client/ui/use-pending";
import { LocalMailNote } from "@features/account/sign-in/LocalMailNote";
import { getIn } from "@model/data";
import { type KeyboardEvent, type SyntheticEvent, useId } from "react";
import { whole } from "./request-events";
import type { RequestForm as Form, RequestSettings } from "./state";

/**
 * goToContext finds the message field by this id, and the inputs refer to the error by the next
 * one. Fixed ids suppose that only one such form is on the page at a time.
 */
const CONTEXT_ID = "review-context";
const ERROR_ID = "reviews-error";
const close = event(":doc-menu.review/toggle", { "close?": true });

/**
 * What the parts of the dialog share. change takes just the fields that differ, not the whole
 * settings.
 */
type OfForm = {
  readonly form: Form;
  readonly settings: RequestSettings;
  readonly change: (changes: RequestSettings) => void;
};

/**
 * Shows the pages of a selection, or a pill when the selection is chosen but empty, or nothing.
 * The pages appear even while another scope is chosen, so the user can see what the selection
 * would cover.
 */
function SelectionNote({ form, isChosen }: { readonly form: Form; readonly isChosen: boolean }) {
  const { text } = useApp();
  const ids = form["selected-ids"] ?? [];
  // The range takes the ids to be in document order. Labels are compared, not paragraphs: two
  // paragraphs on page 12 give "p. 12", pages 12 to 14 give "pp. 12–14". Both queries run without
  // a selection too, since hooks can't be skipped.
  const first = useQuery(":analysis/page-label", ids[0] ?? "");
  const last = useQuery(":analysis/page-label", ids.at(-1) ?? "");
  const isPlainDocument = useQuery(":document/format").template === ":general";
  // Only a screenplay has pages, and a narrow window doesn't know them.
  if (ids.length > 0)
    return isPlainDocument || first === undefined || last === undefined ? null : (
      <span className="muted"> ({first === last ? `p. ${first}` : `pp. ${first}–${last}`})</span>
    );
  if (!isChosen) return null;
  // The pill takes on the error colours only once the form carries a selection error; until then
  // it is a plain hint.
  return (
    <Pill
      className="ml2"
      fontSize="f9"
      {...(form.errors?.selection && { background: "bg-error-wash", color: "error-ink" })}
    >
      {isPlainDocument
        ? text("sidebar.reviews/shares-all", "Nothing is selected: all of it is shared")
        : text("sidebar.reviews/empty-selection", "Selection is currently empty")}
    </Pill>
  );
}

/** The beats of a season are in several scripts, and a review is of one. */
function EpisodesNote() {
  const { text } = useApp();
  // An unknown list and an empty one are treated alike, and the note stays away.
  if (!useQuery(":outline/known-episodes")?.length) return null;
  return (
    <p className="muted">
      {text("sidebar.reviews/episodes-apart", "Episodes that have scripts of their own aren't part of it.")}
    </p>
  );
}

function Scope({ form, settings, change }: OfForm) {
  const { text } = useApp();
  // Two flags stand for three choices: "full?" wins over outline, and with neither set the
  // selection is meant.
  const current = settings["full?"] ? "full" : settings.outline ? "outline" : "selection";
  const selection = (
    <>
      {text("sidebar.reviews/selected-paragraphs", "Selected paragraphs")}
      <SelectionNote form={form} isChosen={current === "selection"} />
    </>
  );
  // A choice writes both flags, so the earlier one is cleared. Picking the outline gives "full?"
  // false and outline true; picking the selection makes both false.
  return (
    <div className="flex items-start justify-between">
      <RadioChoices
        aria-label={text("sidebar.reviews/scope", "What to review")}
        choices={[
          { value: "full", label: text("sidebar.reviews/full-screenplay", "Full screenplay") },
          { value: "selection", label: selection },
          { value: "outline", label: text("outline", "Outline") },
        ]}
        current={current}
        onChoose={(scope) => change({ "full?": scope === "full", outline: scope === "outline" })}
      />
      {settings["based-on"] && <Pill>{text("sidebar.reviews/re-review", "Re-review")}</Pill>}
    </div>
  );
}

function ScreenplayInformation() {
  const { text } = useApp();
  const script = useEditedScript();
  const { title, "written-by": author, genre, logline } = script;
  // A blank text counts as missing. With both absent, the default wording becomes "No title,
  // author set".
  const missing = [
    !title?.trim() && text("sidebar.reviews/title", "title"),
    !author?.trim() && text("sidebar.reviews/author", "author"),
  ].filter(Boolean);
  // Who writes in a copy may only read what its script is called.
  const mayChange = useMay(":scripts/update");
  // A document has no title page.
  const edit =
    useQuery(":plumetta?") && script.id
      ? event(":scripts/start-rename", { "script-id": script.id })
      : event(":doc-menu/edit-title-page");
  // Make changes sends two events in order, first the one that closes this dialog and then the one
  // that starts the editing. What was entered so far is in the state and not in the components.
  return (
    <section>
      <div className="flex items-start justify-between gap2">
        <div>
          <h3>{text("sidebar.reviews/information", "Screenplay Information")}</h3>
          <p className="muted">
            {text("sidebar.reviews/included", "We will include the following information")}
          </p>
        </div>
        {mayChange && (
          <SecondaryButton small onClick={[close, edit]}>
            {text("sidebar.reviews/make-changes", "Make changes")}
          </SecondaryButton>
        )}
      </div>
      <div className="review-information">
        {missing.length > 0 && (
          <p className="flex-c gap1 warning-ink">
            <Icon icon=":ui/warn" size={14} noColor />
            {text("sidebar.reviews/missing", "No %1 set", [missing.join(", ")])}
          </p>
        )}
        <p>
          <b className="semibold">{displayTitle(script, text)}</b>
          {author?.trim() && ` ${text("by", "by")} ${author}`}
          {genre && ` (${genre})`}
        </p>
        {logline?.trim() && <p className="muted">{logline}</p>}
      </div>
    </section>
  );
}

/**
 * Enter in the name field leads on to the message. Without preventDefault the same key press could
 * still put a line break into the text area that has just got the focus.
 */
function goToContext(key: KeyboardEvent): void {
  if (key.key !== "Enter") return;
  key.preventDefault();
  document.getElementById(CONTEXT_ID)?.focus();
}

/**
 * The name setting has two meanings: the review's name for a link, the reviewer's name for an
 * email. Switching the delivery changes only that field, so a name typed before stays in the input
 * under its new label.
 */
function Delivery({ form, settings, change, hasError }: OfForm & { readonly hasError: boolean }) {
  const { text } = useApp();
  // The defaults apply to a request in which nothing has been chosen yet. Name and email must not
  // be undefined, or React would treat the inputs as uncontrolled.
  const { delivery = ":link", name = "", email = "", "watermark?": hasWatermark = false } = settings;
  const isLink = delivery === ":link";
  const isDocument = useQuery(":plumetta?");
  const heading = text("sidebar.reviews/how-to-share", "How to share?");
  const watermark = text("sidebar.reviews/watermark", "Add watermark");
  const watermarkId = useId();
  // The inputs point to the error only while there is one, because the element with that id isn't
  // rendered otherwise.
  const field = (label: string) => ({
    className: "field",
    "aria-label": label,
    placeholder: label,
    "aria-describedby": hasError ? ERROR_ID : undefined,
  });
  const nameLabel = isLink
    ? isDocument
      ? text("sidebar.reviews/document-name-placeholder", "Review name (e.g. First chapter, second draft)")
      : text("sidebar.reviews/review-name-placeholder", "Review name (e.g. First act, second draft)")
    : text("sidebar.reviews/reviewer-name", "Reviewer's name");
  return (
    <section>
      <h3>{heading}</h3>
      <SegmentedGrid
        aria-label={heading}
        items={[
          { value: ":link" as const, label: text("reviews/link", "Sharing link") },
          { value: ":email" as const, label: text("email", "Email") },
        ]}
        active={delivery}
        onChange={(chosen) => change({ delivery: chosen })}
      />
      <input
        {...field(nameLabel)}
        value={name}
        onChange={({ target }) => change({ name: target.value })}
        onKeyDown={isLink ? goToContext : undefined}
      />
      {isLink ? (
        <p className="f8 muted">
          {text("sidebar.reviews/reviewer-online", "Reviewer must be logged in to comment")}
        </p>
      ) : (
        <input
          {...field(text("sidebar.reviews/reviewer-email", "Reviewer's email address"))}
          type="email"
          aria-invalid={form.errors?.email}
          value={email}
          onChange={({ target }) => change({ email: target.value })}
        />
      )}
      {!isLink && <LocalMailNote />}
      <div className="flex-c justify-between">
        <label htmlFor={watermarkId}>{watermark}</label>
        <Switch
          id={watermarkId}
          on={hasWatermark}
          aria-label={watermark}
          onClick={() => change({ "watermark?": !hasWatermark })}
        />
      </div>
    </section>
  );
}

/**
 * Gives one message at most, in a fixed order: the email address, then the empty selection, then
 * the refusal of the create mutation. The form's own errors thus hide an older refusal that is
 * still in the mutation's status.
 */
function useError({ errors }: Form): string | undefined {
  const { text } = useApp();
  // Queried before the first return, although it is used last, because hooks have to run on each
  // render.
  const refusal = getIn(useQuery(":mutation-status", ":reviews/create"), [":error"]);
  if (errors?.email) return text("errors/invalid-email", "Invalid email address");
  if (errors?.selection) {
    const advice = text(
      "sidebar.reviews/choose-selection",
      "Choose 'Full Screenplay' or select the section you want to get feedback on.",
    );
    return `${text("sidebar.reviews/empty-selection", "Selection is currently empty")} ${advice}`;
  }
  // The bare ":error" stands for a failure without a text of its own and gets a general message.
  // Another string is shown as it is, and a refusal that is no string shows nothing.
  if (refusal === ":error") return text("errors/create-review", "Error creating review");
  return typeof refusal === "string" ? refusal : undefined;
}

/**
 * Keeps mouse presses inside the dialog from handlers on the elements around it, which would
 * otherwise get them too.
 */
const keepFromPage = (press: SyntheticEvent) => press.stopPropagation();

export function RequestForm() {
  const { dispatch, text } = useApp();
  const form = useQuery(":doc-menu/review") ?? {};
  const basedOn = form["based-on"];
  const draftId = useQuery(":edited-draft")?.id;
  // A re-review is kept under the id it is based on, a new request under the draft's id, so the
  // two don't mix. Where nothing has been kept yet, the imported whole provides the settings.
  const settings = useQuery(":reviews/unsent-request", basedOn ?? draftId ?? "") ?? whole;
  const { delivery, context } = settings;
  const error = useError(form);
  // Either sign makes the button show as loading: the create mutation is pending, or the form
  // itself is marked as waiting.
  const isBusy = usePending(":reviews/create") || form["waiting?"];
  const change = (changes: RequestSettings) => dispatch(event(":doc-menu.review/set-settings", changes));
  const contextLabel = text("sidebar.reviews/context", "Context");
  // The message gets its text only as a default value, so the key has to change with basedOn:
  // React then builds a new text area with the other request's message. A re-review has no
  // delivery part, and its button reads as for an email, whatever delivery the settings hold.
  return (
    <div
      role="dialog"
      aria-label={text("reviews/new", "Request a review")}
      className="panel review-form"
      onMouseDown={keepFromPage}
      onMouseUp={keepFromPage}
    >
      <Scope form={form} settings={settings} change={change} />
      <EpisodesNote />
      <ScreenplayInformation />
      <section>
        <div>
          <h3>{contextLabel}</h3>
          <p className="muted">
            {text(
              "sidebar.reviews/context-hint",
              "Add a message for reviewers so they know what they are about to read.",
            )}
          </p>
        </div>
        <TextArea
          key={basedOn}
          id={CONTEXT_ID}
          styled
          aria-label={contextLabel}
          placeholder={text(
            "sidebar.reviews/context-placeholder",
            "What will they read and what should they pay special attention to?",
          )}
          defaultValue={context}
          target={({ target }) => change({ context: target.value })}
        />
      </section>
      {!basedOn && (
        <Delivery form={form} settings={settings} change={change} hasError={error !== undefined} />
      )}
      {error && (
        <p id={ERROR_ID} role="alert" className="pa2 br2 bg-error-wash error-ink">
          {error}
        </p>
      )}
      <DialogButtons>
        <PrimaryButton loading={isBusy} onClick={event(":reviews/create")}>
          {delivery === ":email" || basedOn
            ? text("sidebar.reviews/send", "Send review request")
            : text("sidebar.reviews/create", "Create review request")}
        </PrimaryButton>
        <SecondaryButton onClick={close}>{text("cancel", "Cancel")}</SecondaryButton>
      </DialogButtons>
    </div>
  );
}
