import "@client/editing/paragraphs/history-panel";
import "./AlternatesMark";
import "./alternate-events";
import "./edit-sessions";
import "./history.css";
import "./ParagraphPanel";
