import "./DownloadModal";
