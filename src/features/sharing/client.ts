// What this folder brings into the client: queries, handlers and views register as they load.
import "./contact-queries";
import "./collaborator-queries";
import "./accept";
import "./guest-sign-up";
import "./guest-work";
import "./lost-access";
import "./InvitationScreen";
import "./sharing.css";
