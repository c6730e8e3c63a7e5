import "@client/editing/paragraphs/history-panel";
import "./alternate-events";
import "./edit-sessions";
import "./history.css";
import "./ParagraphPanel";
