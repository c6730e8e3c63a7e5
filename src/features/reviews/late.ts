import { placeOverEditor, placeView } from "@client/shell/places";
import { QuickIntro } from "./QuickIntro";
import { Protection, ReviewLayout } from "./ReviewLayout";
import { ReviewsPanel } from "./ReviewsPanel";
import { ReviewTools } from "./ReviewTools";
import "./request-events";
import "./reviewer-events";
import "./reviews.css";
import "./topics";

placeView("reviews/sidebar", ReviewsPanel);
placeView("review-page", ReviewLayout);
placeOverEditor(ReviewTools);
placeOverEditor(QuickIntro);
placeOverEditor(Protection);
