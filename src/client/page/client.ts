// What this folder brings into the client: queries, handlers and views register as they load.
import { placeView } from "@client/shell/places";
import { MaskControl } from "./MaskControl";
import "./queries";
import "./spellcheck-events";
import "./title/title-events";
import "./spinner-events";

placeView("page-mask", MaskControl);
