import "./failures";
import "./load-draft";
import "./queries";
import "./results";
