// What this folder brings into the client: queries, handlers and views register as they load.
import "./queries";
import "./script-info";
import "./topics";
import "./database-index";
import "./desk-queries";
import "./DeskLayout";
import "./fetch";
import "./folder-events";
import "./imports";
import "./list-events";
import "./new-script";
import "./project-events";
import "./script-events";
import "./desk-events";
import "./desk.css";
