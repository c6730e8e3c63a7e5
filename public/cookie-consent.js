// The cookie banner of the product's public pages. It stands alone: a page brings the banner's elements and
// `dataLayer`, and loads this script after them. cookies.html is such a page.
(() => {
  // Each name serves both as a query parameter in the address and as a storage key.
  const CAMPAIGN_PARAMETERS = ["gclid", "utm_source", "utm_content", "utm_campaign", "friend_of"];
  const ANSWERED = "cookies-accepted";
  const ADVERTISING = "ads_c";
  const ANALYTICS = "analytics_c";

  const element = (id) => document.getElementById(id);
  // Any non-empty string counts as yes. A refusal is kept as a missing key, so it reads the same
  // as no answer; `ANSWERED` tells the two apart.
  const isStored = (key) => Boolean(localStorage.getItem(key));
  const store = (key, isYes) => (isYes ? localStorage.setItem(key, "true") : localStorage.removeItem(key));
  const tell = (record) => window.dataLayer.push(record);

  /** An escape that means nothing, such as "%zz", stays as it is. */
  const parameterValue = (name) => new URLSearchParams(location.search).get(name) ?? undefined;

  function saveParameter(name) {
    const value = parameterValue(name);
    // An address without the parameter leaves an earlier visit's value in place.
    if (value) localStorage.setItem(name, value);
  }

  function collectCampaignParameters() {
    // The address wins over the session: with "?gclid=a" and a stored "b" the result is "a". An
    // empty "?gclid=" falls back to "b", and a name found in neither is dropped.
    const all = CAMPAIGN_PARAMETERS.map((name) => [name, parameterValue(name) || sessionStorage.getItem(name)]);
    const found = Object.fromEntries(all.filter(([, value]) => value));
    tell(found);
    return found;
  }

  function hideCookieBanner() {
    element("cookies-banner")?.classList.add("dn");
    store(ANSWERED, true);
  }

  // Reads the answer back from storage, so a returning visitor and a fresh click take the same
  // path.
  function reportConsent() {
    const allowsAdvertising = isStored(ADVERTISING);
    const allowsAnalytics = isStored(ANALYTICS);
    if (allowsAnalytics) {
      for (const name of CAMPAIGN_PARAMETERS) saveParameter(name);
      tell({ analytics_consent: true });
    }
    if (allowsAdvertising) {
      tell({ ad_consent: true });
      tell({ event: "ad_consent_given" });
    }
    window.gtag?.("consent", "update", {
      ad_storage: allowsAdvertising ? "granted" : "denied",
      analytics_storage: allowsAnalytics ? "granted" : "denied",
    });
  }

  // Both choices must be stored before `reportConsent`, which takes no arguments and would
  // otherwise report the previous answer.
  function acceptCookies(allowsAdvertising, allowsAnalytics) {
    store(ADVERTISING, allowsAdvertising);
    store(ANALYTICS, allowsAnalytics);
    hideCookieBanner();
    reportConsent();
  }

  Object.assign(window, {
    parameterValue,
    saveParameter,
    collectCampaignParameters,
    hideCookieBanner,
    reportConsent,
    acceptCookies,
  });

  if (isStored(ANSWERED)) reportConsent();
  else element("cookies-banner")?.classList.remove("dn");

  // A page without the checkbox counts as a refusal.
  const isTicked = (id) => Boolean(element(id)?.checked);
  element("accept-all-cookies")?.addEventListener("click", () => acceptCookies(true, true));
  element("save-cookies")?.addEventListener("click", () =>
    acceptCookies(isTicked("ads-toggle"), isTicked("analytics-toggle")),
  );
})();
