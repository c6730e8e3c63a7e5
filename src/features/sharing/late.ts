import "./collaborator-changes";
import "./invite";
import "./publish";
import "./CoWriterNews";
import "./ShareModal";
