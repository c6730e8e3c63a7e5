import { placeView } from "@client/shell/places";
import { SearchPanel } from "./SearchPanel";
import "./events";
import "./replace";
import "./search.css";

placeView("search/panel", SearchPanel);
