import "./CoWriterNews";
