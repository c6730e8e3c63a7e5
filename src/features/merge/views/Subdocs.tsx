// The names of the notes, stash items and alternates that a merge touches.
import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { Icon, type IconId } from "@client/ui/icons/Icon";
import { type Color, classes } from "@client/ui/styles/colors";
import { lookup, nameOf } from "@model/data";
import type { Paragraph } from "@model/document/paragraph";
import { nameOfBeat } from "@model/document/paragraph-text";
import { asRead, type Subdoc, type SubdocId } from "@model/merge/comparison";
import type { ReactNode } from "react";
import { subdocAction } from "../flow/review";

/** As the branch has it, or as it was before the branch removed it. */
export function useComparedParagraph(id: string | null): Paragraph | undefined {
  const versions = useQuery(":merge/versions");
  const paragraph = id
    ? (lookup(versions?.branch.paragraphs, id) ?? lookup(versions?.base.paragraphs, id))
    : undefined;
  return paragraph && asRead(paragraph);
}

export function useCopyName(): string {
  const { text } = useApp();
  return useQuery(":edited-draft")?.description || text("merge/alt-draft", "Branch Copy");
}

export function SubdocTitle({ id }: { readonly id: SubdocId }) {
  const { text } = useApp();
  const owner = useComparedParagraph(id);
  const isAlternates = useQuery(":merge/review")?.comparison.subdocs.get(id)?.isAlternates;
  if (id === null) return text("merge/alt-draft", "Branch Copy");
  if (id === ":board") return text("board", "Board");
  if (id === ":production") return text("merge/breakdown", "Breakdown and shots");
  if (isAlternates) return `${text("merge/alts-for", "Alts for:")} ${owner?.content?.t.slice(0, 24) ?? ""}`;
  return (
    (owner && nameOfBeat(owner)) || owner?.["stash-title"]?.trim() || <i>{text("untitled", "Untitled")}</i>
  );
}

function iconOf(id: SubdocId, owner: Paragraph | undefined): IconId {
  if (id === ":board") return ":beats/board";
  if (id === ":production") return ":phosphor/tag";
  if (owner?.kind === ":document/note") return ":sidebar/note";
  if (owner?.kind === ":stash-item") return ":sidebar/stash";
  return owner ? ":snapshots/branch" : ":phosphor/file-text";
}

type RowProps = {
  readonly id: SubdocId;
  readonly title?: ReactNode;
  readonly className?: string;
  /** Stands at the end. */
  readonly children?: ReactNode;
};

/** Opens a part of the merge; a second click leads back to the text. */
export function SubdocRow({ id, title, className, children }: RowProps) {
  const { dispatch } = useApp();
  const owner = useComparedParagraph(id);
  const isActive = (useQuery(":merge")?.["subdoc-id"] ?? null) === id;
  // Safe: a name that is no hue gives no colour.
  const color = owner?.color ? (`:${nameOf(owner.color as `:${string}`)}-50` as Color) : undefined;
  return (
    <button
      type="button"
      className={classes("subdoc-row", className)}
      aria-current={isActive}
      onClick={() =>
        dispatch(event(":merge/set-active-subdoc", { "subdoc-id": isActive && owner ? null : id }))
      }
    >
      <Icon icon={iconOf(id, owner)} size={16} color={color} />
      <span className="truncate">{title ?? <SubdocTitle id={id} />}</span>
      {children}
    </button>
  );
}

type ListProps = {
  readonly omitsEdited?: boolean;
  /** Deletions that nobody has decided on don't happen. */
  readonly keepsDeleted?: boolean;
};

export function SubdocList({ omitsEdited, keepsDeleted }: ListProps) {
  const { text } = useApp();
  const review = useQuery(":merge/review");
  const kinds: Readonly<Record<Subdoc["kind"], readonly [label: string, ink: string]>> = {
    ":insert": [text("merge/added", "Added"), "green-70"],
    ":change": [text("merge/edited", "Edited"), "yellow-70"],
    ":remove": [text("merge/deleted", "Deleted"), "red-50"],
  };
  return [...(review?.comparison.subdocs.values() ?? [])]
    .filter(({ id, kind }) => id && id !== ":board" && !(omitsEdited && kind === ":change"))
    .map(({ id, kind }) => {
      const action = review && subdocAction(review, id);
      const isDropped = action === ":drop" || (!action && keepsDeleted && kind === ":remove");
      return (
        <SubdocRow key={id} id={id} className={classes("is-inner", isDropped && "is-dropped")}>
          <small className={kinds[kind][1]}>{kinds[kind][0]}</small>
        </SubdocRow>
      );
    });
}
