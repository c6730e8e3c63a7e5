import "./inputs/typed-undo";
// What this folder brings into the client: queries, handlers and views register as they load.
import "./focus-ring";
import "./forms";
import "./overlays/context-menu";
import "./lists/fuzzy-searches";
import "./interface-state";
import "./overlays/notices";
import "./overlays/prompt";
import "./seen";
import "./lists/windowed-lists";
