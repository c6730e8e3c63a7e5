import "./lists";
import "./keeping";
import "./using";
import "./CreateTemplateDialog";
import "./TemplateDataPrompt";
import "./templates.css";
