import "./closing";
import "./formatting-context";
import "./sign-in";
import "./updates";
