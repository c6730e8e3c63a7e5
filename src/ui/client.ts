// What this folder brings into the client: queries, handlers and views register as they load.
import "./context-menu";
import "./fuzzy-searches";
import "./interface-state";
import "./notices";
import "./prompt";
import "./seen";
import "./windowed-lists";
