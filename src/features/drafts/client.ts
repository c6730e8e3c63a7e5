// What this folder brings into the client: queries, handlers and views register as they load.
import "./collaborators";
import "./loading";
import "./moved-text";
import "./queries";
import "./reading-position";
import "./reset";
import "./session";
import "./set-up";
import "./stash/stash-tab";
