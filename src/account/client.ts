// What this folder brings into the client: queries, handlers and views register as they load.
import "./arrival";
import "./csrf";
import "./intent";
import "./login";
import "./logout";
import "./password-reset";
import "./queries";
import "./refresh";
import "./settings";
import "./signup";
import "./topics";
import "./sign-in-pages";
import "./WelcomePage";
import "./welcome";
import "./welcome-finish";
import "./account.css";
