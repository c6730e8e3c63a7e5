import "./contact-events";
