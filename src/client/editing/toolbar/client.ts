import { placeOnPage } from "@client/page/places";
import { ElementBar } from "./ElementChooser";
import "./queries";
import { TextFormatBubble } from "./TextFormatBubble";

placeOnPage("overlay", ElementBar);
placeOnPage("overlay", TextFormatBubble);
