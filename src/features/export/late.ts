import "./print-view/PrintView";
import "./print-view/print-events";
