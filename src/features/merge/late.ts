import { placeOverEditor, placeView } from "@client/shell/places";
import { BranchCopyMenu } from "@features/snapshots/sidebar/menus";
import { BranchCopyModal } from "./copies/BranchCopyModal";
import { MergeWorkspace } from "./views/MergeWorkspace";
import "./copies/copy-events";
import "./copies/copies.css";
import "./flow/allowed-edits";
import "./flow/executing";
import "./flow/opening";
import "./flow/reviewing";
import "./flow/showing";
import "./flow/typing";
import "./views/merge.css";

placeView("new-branch-menu", BranchCopyMenu);
placeView("merge/workspace", MergeWorkspace);
placeOverEditor(BranchCopyModal);
