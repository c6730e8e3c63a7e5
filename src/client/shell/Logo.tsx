/*
 * Draws the product's logo at a fixed 96 by 96 pixels.
 */
import { assetUrl } from "@client/ui/asset-url";
import { appName } from "@model/product/build";

export const Logo = () => <img src={assetUrl("/img/logo.svg")} width={96} height={96} alt={appName} />;
