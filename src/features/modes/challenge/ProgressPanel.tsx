import { event } from "@client/core/loop/events";
import { topic } from "@client/core/routes/topics";
import { useApp, useQuery } from "@client/core/views/view";
import { useAccountFlag } from "@client/shell/bars/preference-controls";
import { LinkButton, PrimaryButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { ProgressRing } from "@client/ui/displays/Progress";
import { Switch } from "@client/ui/inputs/Switch";
import { streakText } from "@features/desk/dashboard/streak";
import { type Keyword, setOf, ValueSet } from "@model/data";
import type { Day, Summary } from "@model/modes/challenge";
import { achievementsModal } from "./Achievements";
import type { Stat } from "./challenge-events";

const skills = [":skills", ":acquired"] as const;
const dismissal = ":nanowrimo/desk-progress";

/** Whether the writer has taken the panel off the desk, and the event that changes that. */
export function useDismissal() {
  const stored = useQuery(":settings/value", skills);
  const acquired = stored instanceof ValueSet ? stored : setOf<Keyword>();
  const isDismissed = acquired.has(dismissal);
  const v = isDismissed ? acquired.delete(dismissal) : acquired.add(dismissal);
  return { isDismissed, toggle: event(":settings/set", { p: skills, v }) };
}

type FigureProps = {
  readonly label: string;
  readonly count: number;
  readonly outOf: string;
  readonly stat: Stat;
};

function Figure({ label, count, outOf, stat }: FigureProps) {
  const { text } = useApp();
  return (
    <div className="challenge-figure">
      <h3>{label}</h3>
      <p>
        <strong>{count.toLocaleString()}</strong> / {outOf}
      </p>
      {useQuery(":nanowrimo")?.["share-url"] && (
        <LinkButton fontSize="f7" align=":left" onClick={event(":nanowrimo/tweet", { stat: `:${stat}` })}>
          {text("share", "Share")}
        </LinkButton>
      )}
    </div>
  );
}

function WordsBlock({ goal, ...figure }: Omit<FigureProps, "outOf"> & { readonly goal: number }) {
  const { text } = useApp();
  return (
    <div className="flex-c gap2p5">
      <ProgressRing
        aria-label={figure.label}
        fraction={figure.count / goal}
        radius={32}
        labelClass="semibold"
        colors={{ over: ":green" }}
      />
      <Figure {...figure} outOf={`${goal.toLocaleString()} ${text("words", "words")}`} />
    </div>
  );
}

function dayClass(day: Day, index: number, today: number): string {
  if (index > today) return "is-ahead";
  if (day.words) return "is-written";
  return index === today ? "is-today" : "is-missed";
}

function Calendar({ summary }: { readonly summary: Summary }) {
  const { text } = useApp();
  const { days, "today-int": today, "days-in-a-row": streak } = summary;
  return (
    <div className="flex-c gap2p5">
      <div>
        <div aria-hidden className="challenge-days">
          {days.map((day, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a day is its place in the month
            <span key={index} className={dayClass(day, index, today)}>
              {index < today && !day.words && "x"}
            </span>
          ))}
        </div>
        {streak > 0 && <p className="f8 muted mt1">{streakText(text, streak)}</p>}
      </div>
      <Figure
        label={text("calendar", "Calendar")}
        count={today + 1}
        outOf={`${days.length} ${text("days", "days")}`}
        stat="days-in-a-row"
      />
    </div>
  );
}

function ContinueButton() {
  const { navigate, text } = useApp();
  const scriptId = useQuery(":nanowrimo")?.["script-id"];
  const draftId = useQuery(":desk/scripts").find(({ id }) => id === scriptId)?.["master-id"];
  if (!draftId) return null;
  return (
    <PrimaryButton small onClick={navigate(topic(":drafts", draftId))}>
      {text("nanowrimo/continue", "Continue writing")}
    </PrimaryButton>
  );
}

export function ProgressPanel({ isCompact = false }: { readonly isCompact?: boolean }) {
  const { text } = useApp();
  const summary = useQuery(":nanowrimo/summary");
  const { isDismissed, toggle } = useDismissal();
  const title = text("nanowrimo/progress", "Your NaNoWriMo progress");
  const reports = text("nanowrimo/reports", "Send me daily progress reports");
  return (
    <section aria-label={title} className={isCompact ? "panel challenge is-compact" : "challenge"}>
      <header>
        <h2>{title}</h2>
        {!isCompact && <ContinueButton />}
        <SecondaryButton
          small
          onClick={event(":main-modal/open", { component: achievementsModal, "shadow?": true })}
        >
          {text("nanowrimo/achievements", "Achievements")}
        </SecondaryButton>
        {(isDismissed || !isCompact) && (
          <LinkButton fontSize="f7" onClick={toggle}>
            {isDismissed ? text("nanowrimo/show-on-desk", "Show on desk") : text("dismiss", "Dismiss")}
          </LinkButton>
        )}
      </header>
      <div className="challenge-blocks">
        <WordsBlock
          label={text("today", "Today")}
          count={summary.words}
          goal={summary["daily-goal"]}
          stat="words"
        />
        <WordsBlock
          label={text("total", "Total")}
          count={summary["words-total"]}
          goal={summary.goal}
          stat="words-total"
        />
        <Calendar summary={summary} />
      </div>
      <footer>
        <label htmlFor="challenge-reports">
          {reports}
          <span className="muted">{text("nanowrimo/via-email", " (via email)")}</span>
        </label>
        <Switch
          id="challenge-reports"
          aria-label={reports}
          {...useAccountFlag([":schedule", ":reports", ":nanowrimo?"])}
        />
      </footer>
    </section>
  );
}
