import { placeOnPage } from "@client/page/places";
import { placeOverEditor, placeView } from "@client/shell/places";
import { QuickIntro } from "./QuickIntro";
import { Protection, ReviewLayout, Stamps } from "./ReviewLayout";
import { ReviewsPanel } from "./ReviewsPanel";
import { ReviewTools } from "./ReviewTools";
import "./request-events";
import "./reviewer-events";
import "./reviews.css";
import "./topics";

placeView("reviews/sidebar", ReviewsPanel);
placeView("review-page", ReviewLayout);
placeOnPage("page-break", Stamps);
placeOverEditor(ReviewTools);
placeOverEditor(QuickIntro);
placeOverEditor(Protection);
