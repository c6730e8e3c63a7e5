import { QuickPreferences } from "@client/shell/bars/QuickPreferences";
import { placeView } from "@client/shell/places";
import "./modal-events";
import "./SettingsModal";
import "./panels/AiPanel";
import "./panels/LayoutPanel";
import "./panels/ProjectPanel";
import "./panels/project-events";
import "./api-keys/ApiKeysPanel";
import "./api-keys/key-events";

placeView("settings/quick-preferences", QuickPreferences);
