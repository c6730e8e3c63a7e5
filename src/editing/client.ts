// What this folder brings into the client: queries, handlers and views register as they load.
import "./queries";
import "./page-window-state";
import "./alternates";
import "./autocompleter";
import "./doc-infos";
import "./doc-menu";
import "./dual-events";
import "./element-mode";
import "./focus-events";
import "./format-events";
import "./insert-events";
import "./kind-events";
import "./operation-events";
import "./remove-events";
