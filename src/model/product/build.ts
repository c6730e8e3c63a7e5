import flavours from "./flavours.json";

// Written into every bundle by scripts/build.js. Code that runs without a bundler gets the default build.
declare const __FLAVOUR__: keyof typeof flavours;
declare const __ENVIRONMENT__: Environment;
declare const __VERSION__: string;
declare const __SERVICE_HOST__: string;
declare const __UPLOAD_HOST__: string;
declare const __IOS_DEV_HOST__: string;
declare const __CONTINUE_HOSTS__: string;
declare const __TRACKER_KEY__: string;
declare const __TRACKER_HOST__: string;

export type Environment = "dev" | "test" | "staging" | "prod";
export type FlavourId = "plumetta" | "kestranepro";

const flavour = flavours[typeof __FLAVOUR__ === "undefined" ? "plumetta" : __FLAVOUR__];

/** The product that this build is; client, analyzer, service and desktop host all read it here. */
export const flavourId = flavour.id as FlavourId;
export const appName = flavour.name;
/** Who offers the product, with their postal address. */
export const companyLine = flavour.company;
export const siteAddress = flavour.site;
export const iosAppAddress = flavour.iosApp;
export const introVideoId = flavour.introVideo;
export const supportEmail = flavour.support;

export const environment: Environment = typeof __ENVIRONMENT__ === "undefined" ? "dev" : __ENVIRONMENT__;
export const version: string = typeof __VERSION__ === "undefined" ? "0.0.0" : __VERSION__;
export const isDevelopment = environment === "dev";
export const asksForCaptcha = flavourId === "kestranepro" && environment === "prod";

/** Host name and port of the service; "" when the service itself serves the page. */
export const serviceHost: string = typeof __SERVICE_HOST__ === "undefined" ? "" : __SERVICE_HOST__;
/** Where files are uploaded; "" for the service itself. */
export const uploadHost: string = typeof __UPLOAD_HOST__ === "undefined" ? "" : __UPLOAD_HOST__;
/** The developer's machine as the iOS app sees it; "" when the app may use the service's own name. */
export const iosDevelopmentHost: string = typeof __IOS_DEV_HOST__ === "undefined" ? "" : __IOS_DEV_HOST__;
/** Project key and address of an error-tracking service; "" for none. */
export const trackerKey: string = typeof __TRACKER_KEY__ === "undefined" ? "" : __TRACKER_KEY__;
export const trackerHost: string = typeof __TRACKER_HOST__ === "undefined" ? "" : __TRACKER_HOST__;
/** Further hosts to which a login may lead on. */
export const continueHosts: readonly string[] =
  typeof __CONTINUE_HOSTS__ === "undefined" ? [] : __CONTINUE_HOSTS__.split(/[\s,]+/).filter(Boolean);
