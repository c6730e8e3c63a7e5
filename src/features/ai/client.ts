import "./enabled";
