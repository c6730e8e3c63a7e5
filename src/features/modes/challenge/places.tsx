// Where the challenge shows: a card on the desk, and a ring in the bar above its document.
import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { placeView } from "@client/shell/places";
import { LinkButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { IconButton } from "@client/ui/buttons/IconButton";
import { ProgressRing } from "@client/ui/displays/Progress";
import { PopoverButton } from "@client/ui/overlays/PopoverButton";
import type { ComponentType } from "react";
import { ProgressPanel, useDismissal } from "./ProgressPanel";

function DeskCard() {
  const { text } = useApp();
  const challenge = useQuery(":nanowrimo");
  const { isDismissed, toggle } = useDismissal();
  if (isDismissed || !challenge?.month) return null;
  if (challenge["script-id"]) return <ProgressPanel />;
  return (
    <section className="challenge">
      <header>
        <h2>{text("nanowrimo/invitation", "NaNoWriMo: write 50,000 words this month")}</h2>
        <SecondaryButton small onClick={event(":nanowrimo/choose-script")}>
          {text("nanowrimo/choose-document", "Choose a document")}
        </SecondaryButton>
        <LinkButton fontSize="f7" onClick={toggle}>
          {text("dismiss", "Dismiss")}
        </LinkButton>
      </header>
    </section>
  );
}

function Widget() {
  const { text } = useApp();
  const scriptId = useQuery(":nanowrimo")?.["script-id"];
  const summary = useQuery(":nanowrimo/summary");
  if (useQuery(":edited-script-id") !== scriptId || !scriptId) return null;
  const fraction = Math.min(1, summary.words / summary["daily-goal"]);
  return (
    <PopoverButton
      flag=":nanowrimo/panel?"
      anchorPos="bottom left"
      viewPos="top left"
      content={<ProgressPanel isCompact />}
    >
      <IconButton
        icon={<ProgressRing noText radius={11} fraction={fraction} />}
        aria-haspopup="dialog"
        tooltip={text("nanowrimo/progress", "Your NaNoWriMo progress")}
      />
    </PopoverButton>
  );
}

/** Out of season nothing is asked of the service either. */
const inSeason = (View: ComponentType) => () => (useQuery(":nanowrimo/offered?") ? <View /> : null);

placeView("modes/challenge-card", inSeason(DeskCard));
placeView("writing-challenge", inSeason(Widget));
