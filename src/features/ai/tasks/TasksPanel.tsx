/*
 * Draws the side panel of the AI tasks: a header with the session's label and the earlier
 * sessions, the conversation, and the input. The views keep no state of their own; they read
 * queries and send `:ai.tasks/` events, and the current session id decides which conversation is
 * shown. Whether AI is enabled and whether the user may write decide the rest. An existing session
 * stays readable in either case, since only the input and the button for a new task depend on
 * them.
 */
import { event } from "@client/core/loop/events";
import { isGuest } from "@client/core/state/account";
import { useApp, useQuery } from "@client/core/views/view";
import { PrimaryButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { IconButton } from "@client/ui/buttons/IconButton";
import { EmptyState } from "@client/ui/displays/EmptyState";
import { MenuButton } from "@client/ui/overlays/MenuButton";
import { useAnswers } from "@client/ui/use-answers";
import { PromptField } from "@features/context-picker/PromptField";
import { NO_MODEL } from "@model/ai/chat";
import { asTask } from "@model/ai/sessions";
import { serviceFacts } from "@model/product/service-facts";
import { Conversation, useTask } from "./Conversation";
import { commandSetting, INPUT_ID } from "./task-events";

function SessionPicker() {
  const { text } = useApp();
  const currentId = useQuery(":ai.tasks/current-session-id");
  // One paragraph is asked for per session id. Until the list of ids is known, it counts as empty
  // and the menu is disabled.
  const sessions = useAnswers(":paragraph-raw", [...(useQuery(":ai.tasks/sessions") ?? [])]);
  // Answers that `asTask` can't turn into a task drop out through the `flatMap`, so a session
  // whose paragraph isn't there leaves no blank item. An empty label is replaced like a missing
  // one.
  const items = sessions
    .flatMap((session) => asTask(session) ?? [])
    .map(({ id, label }) => ({
      key: id,
      label: label || text("ai.tasks/new", "New task"),
      "active?": id === currentId,
      "on-click": event(":ai.tasks/select-session", { "session-id": id }),
    }));
  return (
    <MenuButton
      icon=":phosphor/clock-counter-clockwise"
      tooltip={text("ai.tasks/earlier", "Earlier tasks")}
      disabled={items.length === 0}
      maxWidth={280}
      items={items}
    />
  );
}

function Input() {
  const { text } = useApp();
  // While a command runs, the field is locked, the button shows its loading state and a stop
  // button appears.
  const isRunning = Boolean(useQuery(":ai.tasks/running?"));
  // The field and the button send the same event without the text, which the handler reads from
  // the setting that the field writes to. The field and the handler must therefore use the same
  // `commandSetting`.
  const send = event(":ai.tasks/send-command");
  return (
    <footer>
      <PromptField
        id={INPUT_ID}
        setting={commandSetting}
        placeholder={text("ai.tasks/placeholder", 'Ask, or type "/" for context')}
        submit={send}
        isLocked={isRunning}
      />
      <div>
        <PrimaryButton small icon=":phosphor/sparkle" loading={isRunning} onClick={send}>
          {text("ai.tasks/ask", "Ask")}
        </PrimaryButton>
        {isRunning && (
          <SecondaryButton small icon=":phosphor/stop" onClick={event(":ai.tasks/stop")}>
            {text("ai.tasks/stop", "Stop")}
          </SecondaryButton>
        )}
      </div>
    </footer>
  );
}

function Unavailable() {
  const { text } = useApp();
  const account = useQuery(":current-account");
  // Checked before the account's own switch, so without a model nobody is sent to settings about
  // it.
  if (!serviceFacts(useQuery(":extra-data"))["model?"])
    return <EmptyState icon=":phosphor/sparkle" title={text("ai/no-model", NO_MODEL)} />;
  return (
    <EmptyState
      icon=":phosphor/sparkle"
      title={text("ai/off", "AI features are turned off for your account.")}
    >
      {!isGuest(account) && (
        <SecondaryButton
          small
          extraClass="mt2"
          onClick={event(":settings/open", { tab: ":account/ai-preferences" })}
        >
          {text("settings", "Settings")}
        </SecondaryButton>
      )}
    </EmptyState>
  );
}

export function TasksPanel() {
  const { dispatch, text } = useApp();
  // Without a current session id there is no session, and the panel shows an introduction instead.
  // The session's id is also the key of `Conversation`, so choosing another one mounts it anew and
  // resets its scrolling.
  const session = useTask(useQuery(":ai.tasks/current-session-id"));
  const isEnabled = useQuery(":ai/enabled?");
  // For a reader with AI enabled there is no input, and without a session a sentence says why. If
  // AI isn't enabled, `Unavailable` is drawn whether or not the user may write.
  const mayWrite = useQuery(":write-access?");
  const newTask = text("ai.tasks/new", "New task");
  return (
    <div className="ai-tasks">
      <header>
        {/* biome-ignore lint/a11y: the click is only an aid for developers */}
        <h3 className="truncate" onClick={() => dispatch(event(":ai.tasks/print-session-prompt"))}>
          {session?.label || newTask}
        </h3>
        {isEnabled && mayWrite && (
          <IconButton
            small
            size={16}
            icon=":phosphor/plus"
            tooltip={newTask}
            onClick={event(":ai.tasks/start-new")}
          />
        )}
        <SessionPicker />
      </header>
      {session ? (
        <Conversation key={session.id} id={session.id} />
      ) : (
        isEnabled &&
        (mayWrite ? (
          <div className="ai-conversation">
            <EmptyState
              icon=":phosphor/sparkle"
              title={text("ai.tasks/shared", "Everybody who can read this text also sees these tasks.")}
            />
          </div>
        ) : (
          <EmptyState
            icon=":phosphor/sparkle"
            title={text("ai/writers-only", "The assistant works for those who can edit this text.")}
          />
        ))
      )}
      {isEnabled ? mayWrite && <Input /> : <Unavailable />}
    </div>
  );
}
