import { useApp, useQuery } from "@client/core/views/view";
import { Icon } from "@client/ui/icons/Icon";
import { classes } from "@client/ui/styles/colors";

type StepProps = {
  readonly label: string;
  readonly hasBegun: boolean | undefined;
  readonly isDone: boolean | undefined;
};

function Step({ label, hasBegun, isDone }: StepProps) {
  const isRunning = Boolean(hasBegun && !isDone);
  return (
    <li className="flex-c" aria-busy={isRunning}>
      <span className={classes("flex-cc", isRunning && "spin")}>
        <Icon
          icon={isDone ? ":ui/check" : ":ui/spinner"}
          size={16}
          color={hasBegun ? ":text" : ":strong-muted"}
        />
      </span>
      {label}
    </li>
  );
}

/** Stands over the season outline until the page has been loaded again. */
export function MovingBeat() {
  const { text } = useApp();
  const move = useQuery(":outline/move-locked");
  return (
    <div className="dialog-card moving-beat">
      <h2 id="ui-prompt-title" className="dialog-title is-bold">
        {text("board/moving-beat", "Moving beat")}
      </h2>
      <ol>
        <Step
          label={text("board/moving-out", "Deleting beat in source script")}
          hasBegun
          isDone={move?.["del-done?"]}
        />
        <Step
          label={text("board/moving-in", "Inserting beat in target script")}
          hasBegun={move?.["del-done?"]}
          isDone={move?.["done?"]}
        />
        <Step
          label={text("board/moving-reload", "Reloading season outline")}
          hasBegun={move?.["done?"]}
          isDone={false}
        />
      </ol>
      <p>{text("board/moving-note", "Do not close this window until it reloads automatically")}</p>
    </div>
  );
}
