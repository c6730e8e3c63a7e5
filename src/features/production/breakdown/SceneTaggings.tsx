import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { IconButton } from "@client/ui/buttons/IconButton";
import { EmptyState } from "@client/ui/displays/EmptyState";
import { Icon } from "@client/ui/icons/Icon";
import { FilterField } from "@client/ui/inputs/FilterField";
import { fold } from "@client/ui/lists/fuzzy";
import { OptionList, OptionRow, optionId } from "@client/ui/lists/OptionList";
import { useListKeys } from "@client/ui/lists/use-list-keys";
import { useContextMenu } from "@client/ui/overlays/ContextMenu";
import { useOpen } from "@client/ui/overlays/open-flag";
import { Popover } from "@client/ui/overlays/Popover";
import { closesWithScreen } from "@client/ui/overlays/with-screen";
import { classes } from "@client/ui/styles/colors";
import type { ParagraphId } from "@model/document/rich-text";
import type { SceneTag } from "@model/production/breakdown";
import { asTagging, normalizeTitle, taggingTitle } from "@model/production/taggings";
import { isEnabledTag, tagName, tagOfKind } from "@model/production/tags";
import type { ProductionTag, Tagging } from "@model/production/types";
import { useRef, useState } from "react";
import { Dot, useVisibleTags } from "../tags/TagLabel";

type OfScene = { readonly sceneId: ParagraphId };

function ProposalRow({ proposal }: { readonly proposal: Tagging }) {
  const { onEvent, text } = useApp();
  return (
    <li className="tagging-row is-proposed">
      <button
        type="button"
        title={text("breakdown/add-proposal", "Add to the breakdown")}
        disabled={!useQuery(":write-access?")}
        onClick={onEvent(event(":breakdown-mode/add-auto-tagging", { "tagging-id": proposal.id }))}
      >
        <Dot />
        <span className="truncate">{taggingTitle(proposal)}</span>
      </button>
    </li>
  );
}

function TaggingRow({ id, tag }: { readonly id: ParagraphId; readonly tag: ProductionTag }) {
  const { dispatch, text } = useApp();
  const tagging = asTagging(useQuery(":paragraph-raw", id));
  const isInspected = useQuery(":breakdown-mode/state")?.["inspected-tagging-id"] === id;
  const mayWrite = useQuery(":write-access?");
  const inspect = event(":breakdown-mode/inspect-tagging", { "tagging-id": id });
  const remove = event(":breakdown-mode/remove-tagging", { "tagging-id": id, "from-scene?": true });
  const offerMenu = useContextMenu([
    {
      label: text("breakdown/show-in-inspector", "Show in inspector"),
      icon: ":ui/inspector",
      "on-click": inspect,
    },
    mayWrite && { label: text("delete", "Delete"), icon: ":phosphor/trash", "on-click": remove },
  ]);
  if (!tagging) return null;
  return (
    <li className={classes("tagging-row", isInspected && "is-inspected")}>
      <button type="button" onClick={() => dispatch(inspect)} onContextMenu={offerMenu}>
        <Dot color={tag.color} />
        <span className="truncate">{taggingTitle(tagging) || text("untitled", "Untitled")}</span>
      </button>
      {mayWrite && (
        <IconButton
          icon=":phosphor/trash"
          size={14}
          small
          className="on-hover"
          aria-label={text("delete", "Delete")}
          onClick={remove}
        />
      )}
    </li>
  );
}

type GroupProps = {
  readonly tag: ProductionTag;
  readonly entry: SceneTag | undefined;
  readonly isSet?: boolean;
};

function TagGroup({ tag, entry, isSet }: GroupProps) {
  const { dispatch, text } = useApp();
  const flag = [":production-tag-collapsed?", tag.id];
  const isOpen = !useOpen(flag) || Boolean(isSet);
  const { taggings = [], "auto-taggings": proposals = [] } = entry ?? {};
  const caret = <Icon icon={isOpen ? ":chevron/down" : ":caret/right"} size={12} color=":muted" />;
  return (
    <section aria-label={tagName(text, tag)}>
      {isSet ? (
        <div className="tag-head">
          {caret}
          {text("breakdown/set", "Set")}
        </div>
      ) : (
        <button
          type="button"
          className="tag-head"
          aria-expanded={isOpen}
          onClick={() => dispatch(event(":ui/toggle", { flag }))}
        >
          {caret}
          <span className="truncate">{tagName(text, tag)}</span>
          <span className="production-count">{taggings.length + proposals.length}</span>
        </button>
      )}
      {isOpen && (
        <ul>
          {proposals.map((proposal) => (
            <ProposalRow key={proposal.id} proposal={proposal} />
          ))}
          {taggings.map((id) => (
            <TaggingRow key={id} id={id} tag={tag} />
          ))}
        </ul>
      )}
    </section>
  );
}

const addFlag = closesWithScreen(":breakdown-add-tagging/open?");
const LIST_ID = "breakdown-add-tagging";
/** More are found by typing. */
const MOST_OFFERED = 200;

function AddTaggingList({ sceneId }: OfScene) {
  const { dispatch, text } = useApp();
  const [typed, setTyped] = useState("");
  const breakdown = useQuery(":breakdown-mode/analysis");
  const wanted = fold(normalizeTitle(typed));
  const isOffered = (tagging: Tagging) =>
    !breakdown.taggings.get(tagging.id)?.["scene-ids"].has(sceneId) &&
    fold(normalizeTitle(taggingTitle(tagging))).includes(wanted);
  const candidates = useVisibleTags()
    .flatMap((tag) =>
      (breakdown["taggings-by-tag"].get(tag.id) ?? []).filter(isOffered).map((tagging) => ({ tag, tagging })),
    )
    .slice(0, MOST_OFFERED);
  const close = () => dispatch(event(":ui/toggle-off", { flag: addFlag }));
  const choose = (position = 0) => {
    const id = candidates[position - 1]?.tagging.id;
    close();
    dispatch(
      id
        ? event(":breakdown-mode/add-tagging-to-scene", { "tagging-id": id, "scene-id": sceneId })
        : event(":breakdown-mode/open-create-tagging-modal", { title: typed }),
    );
  };
  const keys = useListKeys({
    count: candidates.length + 1,
    onChoose: (position) => choose(position),
    onDismiss: close,
  });
  const rowProps = (position: number) => ({
    listId: LIST_ID,
    position,
    isActive: keys.active === position,
    onPick: () => choose(position),
  });
  return (
    <div className="panel add-tagging">
      <FilterField
        placeholder={text("breakdown/search", "Search taggings...")}
        value={typed}
        onText={setTyped}
        listId={LIST_ID}
        activeId={optionId(LIST_ID, keys.active)}
        onKeyDown={keys.onKeyDown}
      />
      <OptionList ref={keys.listRef} id={LIST_ID} style={{ maxHeight: 280 }}>
        <OptionRow {...rowProps(0)}>
          <Icon icon=":ui/plus" size={14} />
          <span className="truncate">
            {wanted
              ? text("breakdown/create-named", "Create '%1' tagging", [typed.trim()])
              : text("breakdown/create-tagging", "Create tagging")}
          </span>
        </OptionRow>
        {candidates.map(({ tag, tagging }, index) => (
          <OptionRow key={tagging.id} {...rowProps(index + 1)}>
            <Dot color={tag.color} />
            <span className="two-lines">
              <span className="truncate">{taggingTitle(tagging)}</span>
              <small>{tagName(text, tag)}</small>
            </span>
          </OptionRow>
        ))}
      </OptionList>
    </div>
  );
}

function AddTagging({ sceneId }: OfScene) {
  const { dispatch, text } = useApp();
  const button = useRef<HTMLButtonElement>(null);
  return (
    <>
      <button
        ref={button}
        type="button"
        className="tag-head is-add"
        onClick={() => dispatch(event(":ui/toggle-on", { flag: addFlag }))}
      >
        <Icon icon=":ui/plus" size={12} color=":muted" />
        {text("breakdown/add-tagging", "Add tagging")}
      </button>
      <Popover
        open={addFlag}
        anchor={button}
        anchorCorner="bottom left"
        popoverCorner="top left"
        shadow
        fitAbove
        preventOverflow
      >
        <AddTaggingList sceneId={sceneId} />
      </Popover>
    </>
  );
}

/** The elements of one scene under their categories, the set first. */
export function SceneTaggings({ sceneId }: OfScene) {
  const tags = useQuery(":production/ordered-tags");
  const entries = useQuery(":breakdown-mode/analysis")["nav-items"].get(sceneId)?.tags;
  const set = tagOfKind(tags, ":tag/set");
  const others = tags.filter((tag) => tag !== set && isEnabledTag(tag) && entries?.has(tag.id));
  const { text } = useApp();
  const mayWrite = useQuery(":write-access?");
  if (!mayWrite && others.length === 0 && !(set && entries?.has(set.id)))
    return (
      <EmptyState
        icon=":phosphor/tag"
        title={text("breakdown/nothing-tagged", "Nothing is tagged in this scene yet.")}
      />
    );
  return (
    <>
      {set && <TagGroup isSet tag={set} entry={entries?.get(set.id)} />}
      {others.map((tag) => (
        <TagGroup key={tag.id} tag={tag} entry={entries?.get(tag.id)} />
      ))}
      {mayWrite && <AddTagging sceneId={sceneId} />}
    </>
  );
}
