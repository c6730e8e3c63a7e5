import { type AppEvent, event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { PrimaryButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { RadioChoices } from "@client/ui/buttons/CheckButton";
import { SettingSwitch } from "@client/ui/displays/SettingRow";
import { Icon } from "@client/ui/icons/Icon";
import { DialogButtons } from "@client/ui/overlays/DialogButtons";
import { useOpen } from "@client/ui/overlays/open-flag";
import { dict, lookup } from "@model/data";
import { returningIds, strategyOf } from "@model/merge/decisions";
import { leavesLayout, type Review, unresolvedIn } from "../flow/review";
import { KEEPS_ALTERNATES, RESOLUTION, RESOLVES_COMMENTS } from "../flow/state";
import { HunkWords } from "./HunkWords";
import { SubdocList, SubdocRow } from "./Subdocs";

const preview = event(":merge/toggle-preview", { "open?": true });

const takeKeyboard = (question: HTMLElement | null) => question?.focus({ preventScroll: true });

export function Confirmation({ review }: { readonly review: Review }) {
  const { dispatch, text } = useApp();
  const merge = useQuery(":merge");
  const comments = useQuery(":merge/open-comments", merge?.id ?? "");
  const copy = lookup(useQuery(":draft-infos/all"), merge?.id ?? "");
  const staysBehind = Boolean(copy?.["hidden-collab-ids"]?.length);
  const method = useQuery(":ui/setting-value", RESOLUTION);
  const keepsAlternates = useOpen(KEEPS_ALTERNATES);
  const resolvesComments = useOpen(RESOLVES_COMMENTS);
  const unresolved = unresolvedIn(review);
  const hasChanges = unresolved.some(({ changes }) => changes > 0);
  const hasConflicts = unresolved.some(({ conflicts }) => conflicts > 0);
  const isBlocked = keepsAlternates ? unresolved.some(({ isSingle }) => isSingle) : hasConflicts;
  const isSettled = unresolved.length === 0 && comments === 0;
  const returning = new Set(
    method
      ? returningIds(
          review.comparison,
          merge?.decisions ?? dict(),
          strategyOf(method === ":drop" ? ":drop" : ":accept", keepsAlternates),
        )
      : [],
  );
  const changeStrategy = (change: AppEvent) => {
    dispatch(change);
    if (merge?.preview?.["active?"]) dispatch(preview);
  };
  return (
    <section ref={takeKeyboard} tabIndex={-1} className="merge-confirmation" aria-labelledby="merge-question">
      <div>
        <h2 id="merge-question">
          {isSettled
            ? text("merge/confirm?", "Confirm merge?")
            : text("merge/unresolved-items", "You have unresolved items")}
        </h2>
        {hasChanges && (
          <p className="muted">{text("merge/choose-method", "Choose your resolution method")}</p>
        )}
      </div>
      <div className="subdoc-list">
        {unresolved.map(({ id, changes, conflicts }) => (
          <SubdocRow key={id} id={id}>
            <small className="muted">
              {changes + conflicts === 1
                ? text("merge/one-unresolved", "1 unresolved")
                : text("merge/num-unresolved", "%1 unresolved", [changes + conflicts])}
            </small>
          </SubdocRow>
        ))}
        <SubdocList omitsEdited keepsDeleted={hasChanges && method === ":drop"} />
      </div>
      {hasChanges && (
        <RadioChoices<unknown>
          aria-label={text("merge/choose-method", "Choose your resolution method")}
          choices={[
            { label: text("merge/accept", "Accept"), value: ":accept" },
            { label: text("merge/reject", "Reject"), value: ":drop" },
          ]}
          current={method}
          onChoose={(value) => changeStrategy(event(":ui/set-value", { setting: RESOLUTION, value }))}
        />
      )}
      {hasChanges && hasConflicts && (
        <SettingSwitch
          label={text("merge/keep-conflicts", "Keep conflicts as alternates")}
          on={keepsAlternates}
          onClick={() => changeStrategy(event(":ui/toggle", { flag: KEEPS_ALTERNATES }))}
        />
      )}
      {returning.size > 0 && (
        <div className="returning-texts">
          {text("merge/returning", "Deleted in the main draft, this returns in the copy’s wording:")}
          {[...review.hunks.values()]
            .flat()
            .filter((hunk) => hunk["paragraph-ids"].some((id) => returning.has(id)))
            .map((hunk) => (
              <div key={hunk["first-paragraph-id"]} className="truncate">
                <HunkWords hunk={hunk} />
              </div>
            ))}
        </div>
      )}
      {isSettled && (
        <p className="all-settled">
          <Icon icon=":phosphor/check-circle" size={16} noColor />
          {text("merge/nothing-pending", "No conflicts or pending decisions.")}
        </p>
      )}
      {leavesLayout(review) && (
        <p className="muted f7">
          {text("merge/layout-stays", "The main draft keeps its layout. That of the copy isn’t merged.")}
        </p>
      )}
      {comments > 0 && staysBehind && (
        <p className="muted f7">
          {text(
            "merge/comments-stay",
            "The comments stay in the branch copy, since not everybody who has the main draft could see them. If only you have the copy, your own come along, and only you see them.",
          )}
        </p>
      )}
      {comments > 0 && !staysBehind && (
        <SettingSwitch
          label={text("merge/resolve-comments", "Resolve comments?")}
          description={
            comments === 1
              ? text("merge/one-unresolved-comment", "1 unresolved comment")
              : text("merge/num-unresolved-comments", "%1 unresolved comments", [comments])
          }
          on={resolvesComments}
          onClick={() => dispatch(event(":ui/toggle", { flag: RESOLVES_COMMENTS }))}
        />
      )}
      {isBlocked && (
        <p className="muted f7">{text("merge/conflicts-first", "Please decide on the conflicts first.")}</p>
      )}
      <DialogButtons>
        <PrimaryButton
          disabled={(hasChanges && !method) || isBlocked}
          onClick={event(":merge/execute", { "force?": true })}
        >
          {text("merge/confirm-merge-btn", "Confirm Merge")}
        </PrimaryButton>
        <SecondaryButton onClick={preview}>{text("merge/preview-btn", "Preview Merge")}</SecondaryButton>
      </DialogButtons>
    </section>
  );
}
