/*
 * Shows the support panel as a modal and picks the page inside it. The setting :support/page
 * selects the component; the buttons only write that setting or dispatch events, and the next
 * render follows. The panel is registered when this module is loaded, so it has to be imported
 * somewhere to exist.
 */
import { event } from "@client/core/loop/events";
import { question } from "@client/core/views/queries";
import { useApp, useQuery } from "@client/core/views/view";
import { placeModal } from "@client/shell/places";
import { Icon, type IconId } from "@client/ui/icons/Icon";
import { DialogHeader } from "@client/ui/overlays/DialogHeader";
import { classes } from "@client/ui/styles/colors";
import { DebugPage } from "./DebugPage";
import { HelpSearch } from "./HelpSearch";
import { ProblemPage } from "./ProblemPage";
import "./support.css";

const setPage = (value: string) => event(":ui/set-value", { setting: ":support/page", value });

function Choice(props: {
  readonly icon: IconId;
  readonly title: string;
  readonly info: string;
  readonly onClick: () => void;
}) {
  return (
    <button type="button" className="support-choice" onClick={props.onClick}>
      <Icon icon={props.icon} size={16} color=":primary" />
      <span className="semibold">{props.title}</span>
      <span className="muted f7">{props.info}</span>
    </button>
  );
}

/**
 * Reporting a problem only changes the page. A feature request has an event of its own, since it
 * may lead out of the panel to a board.
 */
function Choices() {
  const { dispatch, text } = useApp();
  return (
    <div className="support-choices">
      <Choice
        icon=":ui/warn"
        title={text("support/have-problem", "Report a problem")}
        info={text("support/have-problem-description", "Contact support to resolve an issue")}
        onClick={() => dispatch(setPage(":problem"))}
      />
      <Choice
        icon=":phosphor/lightbulb"
        title={text("support/request-feature", "Feature request")}
        info={text(
          "support/request-feature-description",
          "Have an idea how we might make your work easier? Tell us!",
        )}
        onClick={() => dispatch(event(":support/request-feature"))}
      />
    </div>
  );
}

/**
 * Lists only the pages besides the search: a key that isn't here, such as ":search", falls back to
 * HelpSearch. A new page needs an entry, or its key would show the search without an error.
 */
const pages: Readonly<Record<string, () => React.ReactNode>> = {
  ":debug": DebugPage,
  ":problem": ProblemPage,
};

function SupportPanel() {
  const { dispatch, text } = useApp();
  const isIos = useQuery(":system/ios?");
  const page = String(useQuery(":ui/setting-value", ":support/page") ?? ":search");
  // Without an account the service takes no messages.
  const mayWrite = Boolean(useQuery(":current-account"));
  const Page = pages[page] ?? HelpSearch;
  return (
    <div className={classes("dialog-card support-panel", page !== ":problem" && "is-tall")}>
      <DialogHeader
        id="support-title"
        close={event(":support/toggle")}
        title={
          // Support tells people to hold Alt: it leads to tools that nobody should find by chance.
          <button
            type="button"
            className="support-title"
            onClick={(click) => dispatch(setPage(isIos || click.altKey ? ":debug" : ":search"))}
          >
            {text("support/help-title", "We are here to help")}
          </button>
        }
      />
      <Page />
      {page !== ":problem" && mayWrite && <Choices />}
    </div>
  );
}

// Whether the panel is open is kept in the state and only asked for here. The header and the
// shadow both dispatch the toggle, which closes because they are there only while the panel is
// open; on a closed panel the same event would open it.
placeModal("support", {
  open: { when: question(":nav/support-open?") },
  shadowEvent: event(":support/toggle"),
  "aria-labelledby": "support-title",
  view: SupportPanel,
});
