// Every folder registers its components and topics when it is loaded.
import "./loop/host-events";
import "./loop/event-loop";
import "./files/backups";
import "./files/exports";
import "./files/local-pdf";
import "./windows/new-window";
import "./windows/window-topics";
import "./start/main-dispatch";
import "./menu/menu";
import "./start/translation";
import "./windows/system-topics";
import "./windows/transition";
import "./windows/closing";
import "./spelling/spellchecker";
import "./updates/updates";
