/*
 * Registers the settings tab for locked pages. On the main draft it shows a lock button while the
 * lock level is zero or absent, and otherwise two cards with the counts of locked and unlocked
 * pages; on any other draft it shows only a note. The buttons dispatch the lock and unlock events
 * and change nothing themselves, so the tab changes when its queries do.
 */
import { type AppEvent, event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { useOpenScript } from "@client/shell/use-open-script";
import { PrimaryButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { SettingsHeading } from "@client/ui/displays/SettingRow";
import { placeSettingsTab } from "@features/settings/registry";

type CardProps = {
  readonly title: string;
  readonly count: number;
  readonly label: string;
  readonly onClick: AppEvent;
};

/**
 * The button needs write access and a count above zero, as there is nothing to act on otherwise.
 * The locked count includes the first page, so with write access that card's button stays enabled.
 */
function CountCard({ title, count, label, onClick }: CardProps) {
  const mayWrite = useQuery(":write-access?");
  return (
    <section className="count-card" aria-label={title}>
      <h4>{title}</h4>
      <b>{count}</b>
      <SecondaryButton fullWidth disabled={!mayWrite || count === 0} onClick={onClick}>
        {label}
      </SecondaryButton>
    </section>
  );
}

function Locked({ level }: { readonly level: number }) {
  const { text } = useApp();
  // Without a result, or with a count missing from it, the numbers fall back to 0, and the cards
  // show 1 locked and 0 unlocked pages.
  const { locked = 0, unlocked = 0 } = useQuery(":production/page-locks") ?? {};
  return (
    <>
      <p>
        {level === 1
          ? text("production/locked-once", "Locked once")
          : text("production/locked-times", "Locked %1 times", [level])}
      </p>
      <div className="count-cards">
        {/* The first page has no break, and is always locked. */}
        <CountCard
          title={text("production/locked-pages", "Locked Pages")}
          count={locked + 1}
          label={text("production/unlock-all", "Unlock all pages")}
          onClick={event(":production/unlock-pages")}
        />
        <CountCard
          title={text("production/unlocked-pages", "Unlocked Pages")}
          count={unlocked}
          label={text("lock", "Lock")}
          onClick={event(":production/lock-pages")}
        />
      </div>
    </>
  );
}

function Unlocked() {
  const { text } = useApp();
  // The lock handler makes the same test of the offset before it resets it, so the hint and the
  // reset must keep to one condition.
  const hasIntro = (useOpenScript()?.info?.page?.offset ?? 0) > 0;
  return (
    <>
      <p>
        {text("production/pages-unlocked", "Pages are unlocked.")}
        {hasIntro &&
          ` ${text("production/intro-pages-hint", "Intro pages will be disabled when you lock pages.")}`}
      </p>
      <PrimaryButton
        icon=":phosphor/lock-simple"
        disabled={!useQuery(":write-access?")}
        onClick={event(":production/lock-pages")}
      >
        {text("lock", "Lock")}
      </PrimaryButton>
    </>
  );
}

function LockedPagesTab() {
  const { text } = useApp();
  const level = useQuery(":document/page-lock-level");
  // While no edited draft is known this is undefined, and the tab shows the note for other drafts.
  const isMain = useQuery(":edited-draft")?.master;
  return (
    <>
      <SettingsHeading label={text("production/locked-pages", "Locked Pages")} />
      <div className="locked-pages">
        {!isMain && (
          <p>
            {text(
              "production/alt-draft-page-lock-disabled",
              "Page locking is managed in the main draft. Branch copies use the current page locks, but they can't be changed here.",
            )}
          </p>
        )}
        {isMain && (level ? <Locked level={level} /> : <Unlocked />)}
      </div>
    </>
  );
}

placeSettingsTab(":production/locked-pages", LockedPagesTab);
