import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { SettingSwitch, SettingsHeading } from "@client/ui/displays/SettingRow";
import { NO_MODEL } from "@model/ai/chat";
import type { Keyword } from "@model/data";
import { serviceFacts } from "@model/product/service-facts";
import { placeSettingsTab } from "../registry";

type SwitchProps = { readonly label: string; readonly setting: Keyword; readonly disabled?: boolean };

function AccountSwitch({ label, setting, disabled }: SwitchProps) {
  const { dispatch } = useApp();
  const isOn = Boolean(useQuery(":settings/value", [setting]));
  const toggle = () => dispatch(event(":settings/toggle", { path: [setting] }));
  return <SettingSwitch label={label} on={isOn} disabled={disabled} onClick={toggle} />;
}

function ModelNote() {
  const { text } = useApp();
  const { host, "speech-host": speechHost } = useQuery(":ai/model-host") ?? {};
  const isDocument = useQuery(":plumetta?");
  const hasModel = serviceFacts(useQuery(":extra-data"))["model?"];
  const whereTo =
    host && text("settings.ai/host", "Text that you give to the assistant is sent to %1.", [host]);
  return (
    <div className="f7 muted mb3">
      <p>{hasModel ? whereTo : text("ai/no-model", NO_MODEL)}</p>
      {speechHost && !isDocument && (
        <p>{text("settings.ai/speech-host", "Text that a table read speaks is sent to %1.", [speechHost])}</p>
      )}
    </div>
  );
}

function AiPanel() {
  const { text } = useApp();
  const isDocument = useQuery(":plumetta?");
  const hasAssistant = Boolean(useQuery(":settings/ai-features?"));
  return (
    <>
      <SettingsHeading
        label={text("settings.ai/title", "AI features")}
        description={text(
          "settings.ai/description",
          "No data goes to third parties until you use one of these features.",
        )}
      />
      <ModelNote />
      {isDocument ? (
        <AccountSwitch label={text("settings.ai/tools", "AI Tools")} setting=":ai-features?" />
      ) : (
        <>
          <AccountSwitch
            label={text("settings.ai/research", "AI research assistant")}
            setting=":ai-features?"
          />
          <AccountSwitch label={text("settings.ai/table-reads", "Table reads")} setting=":table-reads?" />
          <AccountSwitch
            label={text("settings.ai/images", "Image generation")}
            setting=":image-generation?"
            disabled={!hasAssistant}
          />
        </>
      )}
    </>
  );
}

placeSettingsTab(":account/ai-preferences", AiPanel);
