import "./modal-events";
import "./SettingsModal";
import "./panels/AiPanel";
import "./panels/LayoutPanel";
import "./panels/ProjectPanel";
import "./panels/project-events";
import "./api-keys/ApiKeysPanel";
import "./api-keys/key-events";
