// What this folder brings into the client: queries, handlers and views register as they load.
import { placeOnPage } from "@client/page/places";
import { CoWriterCarets } from "./CoWriterCarets";
import { SelectionKeys } from "./SelectionKeys";
import "./delete-selection";
import "./flash-class";
import "./mark-events";
import "./select-events";
import "./stash-events";
import "./stash-item-events";

placeOnPage("overlay", SelectionKeys);
placeOnPage("right-gutter", CoWriterCarets);
