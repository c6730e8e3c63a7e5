import "./modal-events";
import "./SettingsModal";
import "./panels/AiPanel";
