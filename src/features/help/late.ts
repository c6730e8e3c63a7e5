import "./releases/release-events";
import "./releases/WhatsNew";
import "./support/SupportPanel";
