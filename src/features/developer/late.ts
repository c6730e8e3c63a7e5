import "./always-events";
import "./admin-views";
