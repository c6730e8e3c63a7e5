import { placeOverEditor } from "@client/shell/places";
import { CallSheetModal } from "./editor/CallSheetModal";
import { ExportModal } from "./reports/ExportModal";
import "./designer/history";
import "./designer/node-events";
import "./editor/fetching";
import "./editor/loading";
import "./editor/saving";
import "./editor/template-events";
import "./reports/export-modal-events";
import "./reports/PrintViews";
import "./reports/print-events";
import "./reports/sides-events";
import "./reports/template-download";
import "./dialogs.css";
import "./elements/sheet.css";

placeOverEditor(CallSheetModal);
placeOverEditor(ExportModal);
