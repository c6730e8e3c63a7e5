import { placeOverEditor } from "@client/shell/places";
import { ContextPicker } from "./ContextPicker";

placeOverEditor(ContextPicker);
