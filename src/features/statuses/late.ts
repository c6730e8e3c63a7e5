import { placeView } from "@client/shell/places";
import { mainModalContent } from "@client/ui/overlays/MainModal";
import { placeSettingsTab } from "@features/settings/registry";
import { ChangeStatusModal } from "./ChangeStatusModal";
import { StatusSettings } from "./StatusSettings";
import { StatusTab } from "./StatusTab";
import "./script-status-events";
import "./table-events";
import "./statuses.css";

mainModalContent(":change-script-status", ChangeStatusModal);
placeSettingsTab(":statuses", StatusSettings);
placeSettingsTab(":statuses/project", StatusSettings);
placeView("statuses/tab", StatusTab);
