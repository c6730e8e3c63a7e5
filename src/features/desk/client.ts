// What this folder brings into the client: queries, handlers and views register as they load.
import "./queries";
import "./scripts/script-info";
import "./scripts/unsent-changes";
import "./topics";
import "./database-index";
import "./desk-queries";
import "./DeskPlace";
import "./fetch";
import "./lists/list-events";
import "./scripts/new-script";
import "./desk-events";
import "./desk.css";
import "./dashboard/dashboard.css";
