import "./doc-menu-events";
