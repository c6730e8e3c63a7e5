import "./AuditLogPanel";
