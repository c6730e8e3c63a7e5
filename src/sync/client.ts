// What this folder brings into the client: handlers and effects register as they load.
import "./acknowledgement";
import "./check-document";
import "./connection";
import "./database-events";
import "./document-ops";
import "./forks";
import "./health";
import "./left-work";
import "./presence";
import "./publish";
import "./remote-events";
import "./remote-operations";
import "./service-messages";
import "./state-upload";
import "./stored-work";
import "./undo";
import "./when-all-sent";
