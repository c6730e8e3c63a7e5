import "./closing";
import "./environment";
import "./formatting-context";
import "./sign-in";
import "./updates";
