import { placeView } from "@client/shell/places";
import "./set-back";
import { StashEditor } from "./stash/StashEditor";
import { StashHeader, StashSidebar } from "./stash/StashSidebar";

placeView("drafts/stash", StashSidebar);
placeView("aux:stash", StashEditor);
placeView("narrow-bar:stash", StashHeader);
