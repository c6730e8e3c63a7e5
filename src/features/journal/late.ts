import "./ProgressReportSchedule";
