import { placeView } from "@client/shell/places";
import { DeskDialogs } from "./DeskDialogs";
import { DeskFooter } from "./DeskFooter";
import { DeskBanners } from "./dashboard/DeskBanners";
import { KanbanBoard } from "./kanban/KanbanBoard";
import { ReviewList } from "./reviews/ReviewList";
import { SidebarCard } from "./SidebarCard";
import "./dashboard/offer-events";
import "./kanban/drag-state";
import "./desk-late.css";

placeView("desk/banners", DeskBanners);
placeView("desk/dialogs", DeskDialogs);
placeView("desk/footer", DeskFooter);
placeView("desk/kanban", KanbanBoard);
placeView("desk/reviews", ReviewList);
placeView("desk/sidebar-card", SidebarCard);
