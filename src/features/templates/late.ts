import { placeSettingsTab } from "@features/settings/registry";
import { TemplatesPage } from "./TemplatesPage";
import "./lists";
import "./keeping";
import "./using";
import "./CreateTemplateDialog";
import "./TemplateDataPrompt";
import "./templates.css";

placeSettingsTab(":account/templates", TemplatesPage);
