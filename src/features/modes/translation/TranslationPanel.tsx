import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { placeView } from "@client/shell/places";
import { placeSidebarMode } from "@client/shell/sidebar/panels";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { IconButton } from "@client/ui/buttons/IconButton";
import { Icon } from "@client/ui/icons/Icon";
import { CommittedInput } from "@client/ui/inputs/CommittedInput";
import { classes } from "@client/ui/styles/colors";
import { lookup } from "@model/data";
import type { Translation } from "@model/modes/translations";

function TranslateButton() {
  const { text } = useApp();
  const isRunning = Boolean(useQuery(":translation-mode/waiting-ai-run?"));
  const label = isRunning
    ? text("translation-mode/running", "AI is running...")
    : text("translation-mode/auto-translate", "Auto translate current scene");
  return (
    <IconButton
      keepFocus
      icon=":phosphor/sparkle"
      size={16}
      hoverColor=":text"
      loading={isRunning}
      active={isRunning || undefined}
      tooltip={{ label, placement: ":bottom" }}
      onClick={event(":translation-mode/translate-scene")}
    />
  );
}

/** A click chooses it; the label of the chosen one can be typed in. */
function TranslationRow({ id, label = "" }: Translation) {
  const { dispatch, text } = useApp();
  const isChosen = useQuery(":translation-mode/translation-id") === id;
  const hasScene = Boolean(useQuery(":nav-outline/focus-scene-id"));
  const mayWrite = useQuery(":write-access?");
  const hasAi = useQuery(":ai/enabled?");
  const own = { "translation-id": id };
  if (!isChosen) {
    return (
      <button
        type="button"
        className="translation-row"
        onClick={() => dispatch(event(":translation-mode/load-translation", own))}
      >
        <Icon icon=":phosphor/translate" size={16} color=":muted" />
        <span className="truncate">{label}</span>
      </button>
    );
  }
  return (
    <div aria-current className="translation-row">
      <Icon icon=":phosphor/translate" size={16} color=":primary" />
      <CommittedInput
        aria-label={text("language", "Language")}
        disabled={!mayWrite}
        value={label}
        onCommit={(typed) => dispatch(event(":translation-mode/update-label", { ...own, label: typed }))}
      />
      {hasAi && hasScene && mayWrite && <TranslateButton />}
    </div>
  );
}

function TranslationPanel() {
  const { text } = useApp();
  return (
    <div className="flex-col gap1 pa2 f6">
      {useQuery(":translation-mode/translations").map((translation) => (
        <TranslationRow key={translation.id} {...translation} />
      ))}
      <div className="pt2">
        <SecondaryButton
          fullWidth
          icon=":phosphor/plus"
          disabled={!useQuery(":write-access?")}
          onClick={event(":translation-mode/new")}
        >
          {text("translation-mode/add-new", "Add new")}
        </SecondaryButton>
      </div>
    </div>
  );
}

/** Names the two columns, or what stands below the text. */
function TranslationBar() {
  const { text } = useApp();
  const id = useQuery(":translation-mode/translation-id");
  const translation = lookup(useQuery(":translation-mode/by-id"), id ?? "");
  const isBeside = useQuery(":page/columns?");
  if (!translation) return null;
  return (
    <div className={classes("translation-bar", !isBeside && "is-single")}>
      {isBeside && <h2>{text("translation-mode/original", "Original")}</h2>}
      <h2 className="truncate">{translation.label}</h2>
      <IconButton
        icon=":ui/close"
        size={16}
        small
        aria-label={text("translation-mode/exit", "Exit translation mode")}
        onClick={event(":translation-mode/toggle", { "close?": true })}
      />
    </div>
  );
}

placeView("translation-bar", TranslationBar);

placeSidebarMode(":translation-mode", {
  title: (text) => text("translation-mode", "Translation Mode"),
  view: TranslationPanel,
  close: (how) => event(":translation-mode/toggle", how),
});
