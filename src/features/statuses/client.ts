import "./queries";
import "./status-label.css";
