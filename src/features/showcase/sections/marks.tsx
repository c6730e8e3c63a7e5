/*
 * Shows the small displays that stand for people, states, counts and progress. Nothing here keeps
 * state or reacts to a choice; the section only passes fixed values to the displays. The people
 * come from the shared sample accounts, except the assistant, which is built in place from its own
 * account id.
 */
import { Avatar } from "@client/ui/displays/Avatar";
import { AvatarStack } from "@client/ui/displays/AvatarStack";
import { ColorDotStack } from "@client/ui/displays/ColorDotStack";
import { LoadingDots } from "@client/ui/displays/Dots";
import { ColorPill, Pill } from "@client/ui/displays/Pill";
import { ProgressBar, ProgressRing } from "@client/ui/displays/Progress";
import { ShortcutKeys } from "@client/ui/displays/ShortcutKeys";
import { BetaBadge, CountBubble, CountWithNoun } from "@client/ui/displays/small-views";
import { assistantAccountId } from "@model/product/assistant";
import { accounts } from "../samples/records";
import { Sample } from "../samples/Sample";

export const title = "Faces and marks";
export const place = 80;
/**
 * With the 7 of "What opens" this fills twelve columns.
 */
export const columns = 5;

export default function Marks() {
  // The empty defaults satisfy the type checker, for which an array element may be undefined. The
  // accounts list has five entries, so they are not used.
  const [ines = {}, tomas = {}, mara = {}] = accounts;
  // The values are picked for their edges. The avatar stack gets five ids but may show three,
  // which leaves two over. The goal rings stand below, at and beyond the full amount, with 1.3 for
  // a goal that was passed, and the second bar repeats that case. The fractions also serve as
  // React keys, so they must differ from one another.
  return (
    <div className="samples">
      <Sample name="Online, away, small, assistant">
        <Avatar member={ines} online />
        <Avatar member={tomas} onlineIndicator />
        <Avatar member={mara} size={1.5} />
        <Avatar member={{ id: assistantAccountId, name: "Assistant" }} />
      </Sample>
      <Sample name="Stack">
        <AvatarStack accountIds={accounts.map(({ id }) => id)} maxShown={3} />
      </Sample>
      <Sample name="Pills">
        <Pill fontSize="f8">Draft 2</Pill>
        <ColorPill fontSize="f8" color="green">
          Final
        </ColorPill>
        <ColorPill fontSize="f8" color="orange">
          Review
        </ColorPill>
        <BetaBadge />
      </Sample>
      <Sample name="Colours of one thing">
        <ColorDotStack colors={["blue", "green", "orange"]} />
        <ColorDotStack colors={["blue", "green", "orange"]} left />
      </Sample>
      <Sample name="Keys and counts">
        <ShortcutKeys chord={{ key: "Enter", "mod?": true }} />
        <CountBubble count={12} />
        <span className="f7 muted">
          <CountWithNoun noun="story" count={2} />
        </span>
        <LoadingDots />
      </Sample>
      <Sample name="Goal">
        {[0.35, 1, 1.3].map((fraction) => (
          <ProgressRing key={fraction} fraction={fraction} fontSize="f8" />
        ))}
      </Sample>
      <Sample name="Bars" isColumn>
        <ProgressBar fraction={0.64} height={4} />
        <ProgressBar fraction={1.3} height={4} />
      </Sample>
    </div>
  );
}
