import { appName } from "../core/build";
import { assetUrl } from "../ui/asset-url";

export const Logo = () => <img src={assetUrl("/img/logo.svg")} width={96} height={96} alt={appName} />;
