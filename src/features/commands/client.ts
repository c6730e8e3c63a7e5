// What this folder brings into the client: queries, handlers and views register as they load.
import { opensQuestion } from "@client/core/loop/late-code";
import { placeOverEditor } from "@client/shell/places";
import { GoToBox } from "./GoToBox";
import "./key-events";
import "./shortcut-query";

placeOverEditor(GoToBox);
opensQuestion(
  ":commands.palette/open",
  ":commands.script/?open",
  ":commands.step/go-to-beat",
  ":commands.step/open-project",
  ":commands.step/open-snapshot",
  ":commands.step/search-in-knowledge-base",
  ":commands.step/text-colors",
  ":notes/show-list",
  ":search/open",
);
