// What this folder brings into the client: queries, handlers and views register as they load.
import { declareKeyboardMovers } from "@client/core/loop/late-code";
import { placeOverEditor } from "@client/shell/places";
import { GoToBox } from "./GoToBox";
import "./key-events";
import "./shortcut-query";

placeOverEditor(GoToBox);
declareKeyboardMovers(
  ":search/open",
  ":commands.palette/open",
  ":commands.step/go-to-beat",
  ":commands.step/open-snapshot",
  ":comments/start-focused",
  ":comments/start-thread",
  ":notes/create",
  ":notes/show-list",
  ":outline/add-beat",
  ":snapshots/prepare-adding",
);
