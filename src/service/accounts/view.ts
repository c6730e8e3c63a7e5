import { getIn, setOf } from "@model/data";
import { featureFlags } from "@model/product/feature-flags";
import type { Settings } from "@service/settings";
import type { Service } from "@service/start";
import type { Account } from "./records";

export const featureWhitelist = ({ featuresOff }: Settings) =>
  setOf(featureFlags.filter((flag) => !featuresOff.includes(flag)));

/** Not before the welcome is over, whose questions a showrunner is spared. */
const isShowrunner = ({ settings }: Account) => getIn(settings, [":onboarding", ":completed?"]) === true;

/** The account as its own windows get it, with what follows from other records and from the settings. */
export const accountView = (service: Service, account: Account) => ({
  ...account,
  "feature-whitelist": featureWhitelist(service.settings).with(account["own-flags"] ?? []),
  info: { ...account.info, ...(isShowrunner(account) && { "showrunner?": true }) },
});
