import "./meeting-events";
