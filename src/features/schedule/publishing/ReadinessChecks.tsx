import { type AppEvent, event } from "@client/core/loop/events";
import { query, question } from "@client/core/views/queries";
import { useApp, useQuery } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { Icon } from "@client/ui/icons/Icon";
import { classes } from "@client/ui/styles/colors";
import { type Document, orderParagraphs } from "@model/document/paragraph";
import { isNumberedScene } from "@model/document/screenplay/scene-number";

declare module "@client/core/views/queries" {
  interface Queries {
    ":schedule.sync/scene-numbers": () => { readonly scenes: number; readonly unassigned: number };
  }
}

query(":schedule.sync/scene-numbers", () => ({
  inputs: [question(":document")],
  derive: (document: Document | undefined) => {
    const scenes = orderParagraphs({ document }).filter(isNumberedScene);
    return { scenes: scenes.length, unassigned: scenes.filter((scene) => !scene["scene-number"]).length };
  },
  "check-equals?": true,
}));

type CheckProps = {
  readonly words: string;
  /** Missing when all is well. */
  readonly fix?: readonly [label: string, event: AppEvent];
};

const Check = ({ words, fix }: CheckProps) => (
  <div className={classes("publish-check", fix && "is-open")}>
    <Icon icon={fix ? ":ui/warn" : ":phosphor/check-circle"} size={16} color={fix ? ":orange" : ":green"} />
    <span className="flex-g1">{words}</span>
    {fix && (
      <SecondaryButton small onClick={fix[1]}>
        {fix[0]}
      </SecondaryButton>
    )}
  </div>
);

export function SceneNumbersCheck() {
  const { text } = useApp();
  const { scenes, unassigned } = useQuery(":schedule.sync/scene-numbers");
  if (unassigned === 0)
    return <Check words={text("schedule/all-numbered", "All scene numbers are assigned")} />;
  const words =
    unassigned === scenes
      ? text("schedule/none-numbered", "No scene numbers are assigned")
      : text("schedule/some-numbered", "%1/%2 scene numbers are unassigned", [unassigned, scenes]);
  return <Check words={words} fix={[text("assign", "Assign"), event(":scenes/assign-numbers")]} />;
}

export function PageLockCheck() {
  const { text } = useApp();
  const isLocked = (useQuery(":document/page-lock-level") ?? 0) > 0;
  const { locked = 0, unlocked = 0 } = useQuery(":production/page-locks") ?? {};
  const lock = event(":production/lock-pages");
  if (!isLocked)
    return (
      <Check
        words={text("schedule/none-locked", "No pages are locked")}
        fix={[text("schedule/lock-all", "Lock all"), lock]}
      />
    );
  if (unlocked === 0) return <Check words={text("schedule/all-locked", "All pages are locked")} />;
  const words = text("schedule/some-locked", "%1/%2 pages are unlocked", [unlocked, locked + 1 + unlocked]);
  return <Check words={words} fix={[text("schedule/lock-missing", "Lock missing"), lock]} />;
}
