import "./CoWriterNews";
import "./ShareModal";
