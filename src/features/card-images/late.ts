import { mainModalContent } from "@client/ui/overlays/MainModal";
import { CardImagesModal } from "./CardImagesModal";
import { ImagePreview } from "./ImagePreview";
import "./card-images.css";

mainModalContent(":card-images", CardImagesModal);
mainModalContent(":image-preview", ImagePreview);
