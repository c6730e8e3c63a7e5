import "./table-events";
import "./script-status-events";
