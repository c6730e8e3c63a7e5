// What this folder brings into the client: queries, handlers and views register as they load.
import "./clipboard-listeners";
import "./copy";
import "./paste";
import "./copy-text";
