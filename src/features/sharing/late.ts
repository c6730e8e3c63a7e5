import "./collaborator-changes";
import "./publish";
import "./CoWriterNews";
import "./ShareModal";
