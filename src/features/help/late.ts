/*
 * Loads the help modules for what they register on import, then puts three components into named
 * places; "help/skill-center" has to match the name that client.ts gives to `lateView`.
 */
import "./releases/release-events";
import "./releases/WhatsNew";
import "./support/SupportPanel";
import { placeView } from "@client/shell/places";
import "./skill-center/filter-events";
import "./tours/tour-events";
import "./videos/video-events";
import { SkillCenter } from "./skill-center/SkillCenter";
import { Tour } from "./tours/Tour";
import { VideoOverlay } from "./videos/VideoOverlay";
import "./skill-center/skill-center.css";
import "./tours/tours.css";
import "./videos/videos.css";

placeView("cursor-guide", Tour);
placeView("help-video", VideoOverlay);
placeView("help/skill-center", SkillCenter);
