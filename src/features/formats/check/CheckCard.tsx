import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { placeView } from "@client/shell/places";
import { PrimaryButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { IconButton } from "@client/ui/buttons/IconButton";
import { ShortcutKeys } from "@client/ui/displays/ShortcutKeys";
import { Icon } from "@client/ui/icons/Icon";
import { type Issue, indexOfIssue } from "@model/formats/format-check";
import { fixesOf, messageOf } from "@model/formats/format-fixes";

const next = event(":format-check/next-issue", {});
const disable = event(":format-check/disable");

function CurrentIssue({ issue, isFixing }: { readonly issue: Issue; readonly isFixing: boolean }) {
  const { text } = useApp();
  const mayWrite = useQuery(":write-access?");
  const id = issue["issue-id"];
  return (
    <>
      <p role="status" className="format-issue">
        <Icon icon=":ui/warn" size={20} color=":orange-60" />
        {text(`error/${id.slice(1)}`, messageOf(id), issue.args)}
      </p>
      {fixesOf(id).map(({ "fix-id": fixId, label }, index) => {
        const Button = index === 0 ? PrimaryButton : SecondaryButton;
        return (
          <Button
            key={fixId}
            disabled={isFixing || !mayWrite}
            onClick={event(":format-check/fix-issue", { "fix-id": fixId })}
          >
            {text(fixId.slice(1), label)}
          </Button>
        );
      })}
      <SecondaryButton disabled={isFixing} onClick={next}>
        {text("format-check/next-issue", "Next issue")}
      </SecondaryButton>
    </>
  );
}

function CheckCard() {
  const { text } = useApp();
  const { "enabled?": isOn, issues = [], current, "fixing?": isFixing } = useQuery(":format-check") ?? {};
  if (!isOn) return null;
  const title = text("formatting-check", "Formatting Check");
  const small = { size: 16, small: true };
  return (
    // A press leaves the keyboard in the text.
    <section
      aria-label={title}
      className="panel format-check"
      onMouseDown={(press) => press.preventDefault()}
    >
      <header>
        <h2>{title}</h2>
        <span className="flex-g1 muted f8">
          {text("format-check/count", "(%1 of %2)", [indexOfIssue(issues, current) + 1, issues.length])}
        </span>
        <IconButton
          {...small}
          icon=":phosphor/caret-up"
          aria-label={text("previous", "Previous")}
          onClick={event(":format-check/next-issue", { "previous?": true })}
        />
        <IconButton {...small} icon=":phosphor/caret-down" aria-label={text("next", "Next")} onClick={next} />
        <hr />
        <IconButton
          {...small}
          icon=":ui/close"
          tooltip={{ label: text("format-check/deactivate", "Deactivate Checker"), placement: ":left" }}
          onClick={disable}
        />
      </header>
      {current ? (
        <CurrentIssue issue={current} isFixing={Boolean(isFixing)} />
      ) : (
        <>
          <p role="status" className="format-issue">
            {text("format-check/no-issues", "No issues found.")}
          </p>
          <SecondaryButton onClick={disable}>
            {text("format-check/close", "Close Format Checker")}
          </SecondaryButton>
        </>
      )}
      <footer>
        <ShortcutKeys small chord={{ key: "d", "mod?": true }} />
        <span className="mr2">{text("next", "Next")}</span>
        <ShortcutKeys small chord={{ key: "Enter", "mod?": true, "alt?": true }} />
        {text("format-check/fix", "Fix")}
      </footer>
    </section>
  );
}

placeView("formats/check", CheckCard);
