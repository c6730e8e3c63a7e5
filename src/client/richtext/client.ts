// What this folder brings into the client: queries, handlers and views register as they load.
import "./keys/keys-ahead";
import "./keys/key-listeners";
import "./keys/typed-on";
import "./mounted-editors";
import "./queries";
