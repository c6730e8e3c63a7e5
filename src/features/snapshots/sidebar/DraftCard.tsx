/*
 * Draws a draft's card in the sidebar: its kind and name, a menu of what one may do with it,
 * buttons for snapshots, copies, merging and publishing, and its named snapshots. The card asks
 * which draft the page's topic belongs to, and whether the topic is the draft itself. The first
 * answer decides whether the card unfolds; the second is handed down as `isOpen` and decides much
 * of what can be clicked. The tools can also be drawn without the card around them. Clicks send
 * events or navigate, and the one piece of local state is whether all snapshots are listed.
 */
import { event } from "@client/core/loop/events";
import { hasDraft } from "@client/core/records/script-records";
import { topic } from "@client/core/routes/topics";
import { timeAgo } from "@client/core/views/time-text";
import { useClock } from "@client/core/views/use-clock";
import { useMay } from "@client/core/views/use-may";
import { useApp, useQuery } from "@client/core/views/view";
import { type KnownDraft, useOpenScript } from "@client/shell/use-open-script";
import { LinkButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { InfoButton } from "@client/ui/buttons/InfoButton";
import { Icon, type IconId } from "@client/ui/icons/Icon";
import { MenuButton } from "@client/ui/overlays/MenuButton";
import type { MenuItems } from "@client/ui/overlays/menu-item";
import { Tooltip } from "@client/ui/overlays/Tooltip";
import { classes } from "@client/ui/styles/colors";
import type { DraftId } from "@model/document/paragraph";
import { foldAutosaves, isNamed } from "@model/snapshots/snapshots";
import { type ReactElement, useState } from "react";
import { ChangeMarksMenu } from "../tracking/ChangeMarksMenu";
import { useAnalysedList } from "../use-analysed-list";
import { useBranchCopyMenu } from "./menus";
import { CardSnapshotRow, useWhoIs } from "./snapshot-rows";

type CardProps = { readonly draft: KnownDraft; readonly isMain: boolean; readonly name: string };

/**
 * The tools don't show the name, so they can be drawn where none was worked out.
 */
type ToolsProps = Omit<CardProps, "name"> & { readonly isOpen: boolean };

const Trait = ({ icon, label }: { readonly icon: IconId; readonly label: string }) => (
  <span className="flex-c gap1">
    <Icon icon={icon} size={14} noColor />
    {label}
  </span>
);

export function DraftKind({ isMain }: { readonly isMain: boolean }) {
  const { text } = useApp();
  return isMain ? (
    <Trait icon=":ui/star-fill" label={text("main-draft", "Main Draft")} />
  ) : (
    <Trait icon=":phosphor/copy-simple" label={text("branch-copy", "Branch Copy")} />
  );
}

/**
 * An entry that the user has no right to becomes false. One that they have a right to but that
 * doesn't apply stays in the list without a click: the main draft shows publishing and archiving
 * that way.
 */
function useCardMenu({ draft, isMain, name }: CardProps): MenuItems {
  const { text } = useApp();
  const of = { "draft-id": draft.id };
  const mayRename = useMay(":drafts/rename", of);
  const mayPublish = useMay(":drafts/publish", of);
  const mayArchive = useMay(":drafts/toggle-archived", of);
  // The heading of the prompt cuts the name to 20 characters, while the field is filled with the
  // whole of it.
  const rename = event(":ui.prompt/open", {
    message: text("drafts/rename-prompt", 'Rename "%1"', [name.slice(0, 20)]),
    input: { "value-key": ":drafts/name", "default-value": name },
    then: event(":drafts/rename", of),
  });
  return [
    mayRename && { label: text("rename", "Rename"), "on-click": rename },
    mayPublish && {
      label: text("drafts/publish", "Publish to collaborators"),
      ...(!isMain && !draft["published?"] && { "on-click": event(":drafts/?publish", of) }),
    },
    mayArchive && {
      label: draft["archived?"]
        ? text("drafts/unarchive", "Unarchive Branch")
        : text("drafts/archive", "Archive Branch"),
      ...(!isMain && { "on-click": event(":drafts/toggle-archived", of) }),
    },
  ];
}

function Edited({ at }: { readonly at: Date | null | undefined }) {
  const { text } = useApp();
  // Ticks once a minute, so that the age stays right while the card is merely looked at.
  const now = useClock(60_000);
  // Nothing is shown for a draft without a date, and where no age comes back it counts as just
  // now.
  return at ? text("drafts/edited", "Edited %1.", [timeAgo(at, now) ?? text("just-now", "just now")]) : null;
}

function CardHeader({ isOpen, ...card }: CardProps & { readonly isOpen: boolean }) {
  const { dispatch, navigate, text } = useApp();
  const { draft, isMain, name } = card;
  // False entries remain in the list, so the button below asks whether any real entry is left
  // rather than for the length.
  const items = useCardMenu(card);
  const creator = useWhoIs(draft["created-by"]);
  // This tells about the edited draft, not about the card's own, so the menu of change marks also
  // asks for `isOpen`.
  const isTracking = Boolean(useQuery(":edited-draft")?.["tracking-base-id"]);
  const unarchive = event(":ui.prompt/open", {
    message: text("drafts/unarchive-prompt", "Unarchive this branch?"),
    then: event(":drafts/unarchive", { "draft-id": draft.id }),
  });
  const mayUnarchive = useMay(":drafts/unarchive", { "draft-id": draft.id });
  // Clicking an archived draft asks whether to unarchive it, and whoever may not do that goes
  // straight to it.
  const open =
    draft["archived?"] && mayUnarchive ? () => dispatch(unarchive) : navigate(topic(":drafts", draft.id));
  return (
    <header>
      <div className="draft-kind">
        <DraftKind isMain={isMain} />
        {!isMain && !draft["published?"] && (
          <Trait icon=":phosphor/eye-closed" label={text("hidden", "Hidden")} />
        )}
        {draft["archived?"] && <Trait icon=":snapshots/archive" label={text("archived", "Archived")} />}
        {items.some(Boolean) && (
          <MenuButton buttonClass="row-menu" aria-label={text("drafts/menu", "Draft menu")} items={items} />
        )}
      </div>
      <h3>
        {isOpen ? (
          name
        ) : (
          <button type="button" className="covers-row" onClick={open}>
            {name}
          </button>
        )}
      </h3>
      <p>
        {`${text("drafts/created-by", "Created by")} ${creator}. `}
        {isOpen ? (
          text("sidebar.snapshots/editing-now", "Editing now...")
        ) : (
          <Edited at={draft["last-edited-at"]} />
        )}
      </p>
      {isOpen && isTracking && (
        <ChangeMarksMenu draftId={draft.id} flag=":sidebar/highlight-dropdown" side="left" />
      )}
    </header>
  );
}

/**
 * The span around the button receives the pointer, because a disabled button doesn't reliably
 * report it and a hint may be wanted just then. Without a hint the button stands alone.
 */
const Hinted = ({ hint, children }: { readonly hint: string | false; readonly children: ReactElement }) =>
  hint ? (
    <Tooltip label={hint} placement=":bottom">
      <span className="flex">{children}</span>
    </Tooltip>
  ) : (
    children
  );

function CardActions({ draft, isMain, isOpen }: ToolsProps) {
  const { text } = useApp();
  const isDisabled = !useQuery(":write-access?");
  // The query names no draft, so its answer counts for the open card alone. It stands before `&&`
  // because a hook has to run in every render.
  const isUnchanged = useQuery(":drafts/fork-clean?") && isOpen;
  const mayPublish = useMay(":drafts/publish", { "draft-id": draft.id });
  const copyItems = useBranchCopyMenu(draft.id);
  const script = useOpenScript();
  // Who was given the copy alone has nothing to merge it into.
  const mayMerge = script && hasDraft(script, script["master-id"]);
  // An unchanged copy gets the reason why the button is off, an open and changed one what it does.
  // A copy that isn't open gets false and so no hint.
  const mergeHint = isUnchanged
    ? text("drafts/no-changes", "No changes yet")
    : isOpen && text("drafts/combine", "Combine into Main Draft");
  // The main draft gets the snapshot and the copies; a copy gets the snapshot, merging and, while
  // it is hidden, publishing, as far as the user may. These last two work in the open draft alone,
  // so on a page with one of its snapshots they are visible but off.
  return (
    <div className="draft-actions">
      <SecondaryButton
        id="drafts--add-snapshot-btn"
        small
        icon=":phosphor/camera-plus"
        disabled={isDisabled}
        onClick={event(":snapshots/add")}
      >
        {text("snapshot", "Snapshot")}
      </SecondaryButton>
      {isMain && (
        <MenuButton
          icon=":phosphor/copy-simple"
          background=":ui-off"
          disabled={isDisabled}
          tooltip={text("drafts/new-copy", "New Branch Copy")}
          anchorCorner="bottom left"
          menuCorner="top left"
          items={copyItems}
        />
      )}
      {!isMain && mayMerge && (
        <Hinted hint={mergeHint}>
          <SecondaryButton
            small
            icon=":snapshots/merge"
            disabled={!isOpen || isUnchanged}
            onClick={event(":merge/preflight", { "draft-id": draft.id })}
          >
            {text("merge", "Merge")}
          </SecondaryButton>
        </Hinted>
      )}
      {!isMain && !draft["published?"] && mayPublish && (
        <Hinted hint={isOpen && text("drafts/unhide-info", "Make visible to everyone in the document")}>
          <SecondaryButton
            small
            disabled={!isOpen}
            onClick={event(":drafts/?publish", { "draft-id": draft.id })}
          >
            {text("unhide", "Unhide")}
          </SecondaryButton>
        </Hinted>
      )}
    </div>
  );
}

const FIRST_SHOWN = 2;

function NamedSnapshots({ id, isOpen }: { readonly id: DraftId; readonly isOpen: boolean }) {
  const { text } = useApp();
  // Folding comes first, as it gathers the autosaves under entries; the filter then drops the
  // entries without a name along with theirs.
  const named = foldAutosaves(useAnalysedList(id)).filter(isNamed);
  // Nothing sets this back; it lasts as long as the list stays mounted, which in a card ends when
  // another draft is shown.
  const [showsAll, setShowsAll] = useState(false);
  // Of five named ones the open draft shows two and offers "Show 3 more...". When the draft isn't
  // open, all five are listed at once.
  const shown = isOpen && !showsAll ? named.slice(0, FIRST_SHOWN) : named;
  const about = text(
    "snapshots/about",
    "A snapshot captures and files the current state of the document, akin to a historical bookmark. As you continue to edit your document you can track how it has changed by comparing it back to previous snapshots.",
  );
  return (
    <>
      <div className="snapshots-head">
        <span className="semibold">
          {named.length > 0
            ? text("snapshots", "Snapshots")
            : text("snapshots/none", "No previous Snapshots")}
        </span>
        <InfoButton
          aria-label={text("snapshots/about-label", "About snapshots")}
          label={about}
          placement=":right"
        />
        <LinkButton
          id="drafts--history-btn"
          fontSize="f8"
          removeDecorations
          color=":muted"
          className="flex-c ml-auto"
          onClick={event(":drafts-sidebar/set-tab", { tab: ":history" })}
        >
          {text("snapshots/full-history", "Full history")}
          <Icon icon=":caret/right" size={12} noColor />
        </LinkButton>
      </div>
      <ol>
        {shown.map((snapshot) => (
          <CardSnapshotRow key={snapshot.id} snapshot={snapshot} />
        ))}
      </ol>
      {shown.length < named.length && (
        <LinkButton
          fontSize="f8"
          removeDecorations
          className="snapshots-more"
          onClick={() => setShowsAll(true)}
        >
          {text("snapshots/show-more", "Show %1 more...", [named.length - shown.length])}
        </LinkButton>
      )}
    </>
  );
}

/** What one does with a draft, and its snapshots. */
export function DraftTools(card: ToolsProps) {
  return (
    <>
      <CardActions {...card} />
      <NamedSnapshots id={card.draft.id} isOpen={card.isOpen} />
    </>
  );
}

/** The card of the draft on the screen, or of the one whose snapshot is, unfolds. */
export function DraftCard(card: CardProps) {
  const { id } = card.draft;
  const isShown = useQuery(":topic/draft-id") === id;
  // A card can't be open without being shown, so "is-viewed" marks the remaining case: the page
  // belongs to this draft but isn't the draft itself.
  const isOpen = useQuery(":topic/draft?") && isShown;
  return (
    <section className={classes("draft-card", isShown && "is-shown", isShown && !isOpen && "is-viewed")}>
      <CardHeader {...card} isOpen={isOpen} />
      {isShown && <DraftTools {...card} isOpen={isOpen} />}
    </section>
  );
}
