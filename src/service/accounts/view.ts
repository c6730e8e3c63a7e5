import { dict, getIn, setOf } from "@model/data";
import { featureFlags } from "@model/product/feature-flags";
import type { ActionReply } from "@service/requests/registry";
import type { Settings } from "@service/settings";
import type { Service } from "@service/start";
import { teamFlags } from "@service/teams/membership";
import type { Account } from "./records";

export const featureWhitelist = ({ featuresOff }: Settings) =>
  setOf(featureFlags.filter((flag) => !featuresOff.includes(flag)));

/** Not before the welcome is over, whose questions a showrunner is spared. */
const isShowrunner = ({ settings }: Account) => getIn(settings, [":onboarding", ":completed?"]) === true;

export const isStaff = ({ deployment }: Service, account: Account): boolean =>
  Boolean(account["confirmed-at"]) && deployment.staff.includes(account.email);

/** The account as its own windows get it, with what follows from other records and from the settings. */
export const accountView = (service: Service, account: Account) => ({
  ...account,
  ...teamFlags(service, account),
  "admin?": isStaff(service, account),
  "feature-whitelist": featureWhitelist(service.settings).with(account["own-flags"] ?? []),
  info: { ...account.info, ...(isShowrunner(account) && { "showrunner?": true }) },
});

/** The answer to an action that has changed the account. */
export const withAccount = (service: Service, account: Account, then?: ActionReply["then"]): ActionReply => ({
  updates: dict([[[":current-account"], accountView(service, account)]]),
  ...(then && { then }),
});
