import "./AssignmentDialog";
import "./assignment-events";
import "./organization-events";
import "./TeamsModal";
import "./team-events";
