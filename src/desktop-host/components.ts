// Every folder registers its components and topics when it is loaded.
import "./loop/host-events";
import "./loop/event-loop";
import "./windows/new-window";
import "./windows/window-topics";
import "./start/main-dispatch";
