import { placeOverEditor, placeView } from "@client/shell/places";
import { mainModalContent } from "@client/ui/overlays/MainModal";
import { AddDictionary } from "./AddDictionary";
import { QuickRows, SettingsRows } from "./LanguageRows";
import { SuggestionPopover } from "./SuggestionPopover";
import { TourBox } from "./TourBox";
import "./channel";
import "./corrections";
import "./follow-edits";
import "./queue";
import "./spelling.css";
import "./tour";

placeView("spelling/quick-rows", QuickRows);
placeView("spelling/settings-rows", SettingsRows);
placeOverEditor(SuggestionPopover);
placeOverEditor(TourBox);
mainModalContent(":add-dictionary", AddDictionary);
