import "./CloudBackupsPanel";
