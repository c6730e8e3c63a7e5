import "./dialog/dialog-events";
import "./dialog/ExportDialog";
import "./export-events";
import "./ImportRating";
import "./print-view/PrintView";
import "./print-view/print-events";
import "./result-events";
import "./save-file";
