import { existsSync } from "node:fs";
import { isIP } from "node:net";
import { dirname, join, resolve } from "node:path";
import { fileURLToPath } from "node:url";
import { asksForCaptcha, type FlavourId, flavourId, supportEmail } from "@model/product/build";
import { type FeatureFlag, featureFlags, isFeatureFlag } from "@model/product/feature-flags";
import { type Providers, providersFrom } from "./accounts/providers/settings";
import type { ModelSettings } from "./ai/chat-completions";
import { modelSettingsFrom } from "./ai/model-settings";
import { type DriveSettings, driveFrom } from "./cloud-backups/drive";
import { type MeetingProvider, zoomProvider } from "./meetings/provider";
import type { ProviderSettings } from "./schedule/providers";
import type { SpeechSettings } from "./table-read/speech";
import type { OAuthClient } from "./zotero/oauth";

/** What a deployment can choose. Every setting has a default that works on a writer's own machine. */
export type Settings = {
  readonly port: number;
  readonly host: string;
  /** The one folder that holds the database, uploaded files, mails and secrets. */
  readonly dataDir: string;
  /** Where the built client lies. */
  readonly clientDir: string;
  readonly flavour: FlavourId;
  /** The address that people type, when it differs from the one listened on. */
  readonly publicUrl: string | undefined;
  /** Other pages that may talk to the service, such as the desktop window's and the development server's. */
  readonly allowedOrigins: readonly string[];
  /** IP addresses inside the own network from which pasted pictures may be fetched all the same. */
  readonly reachablePrivateAddresses: readonly string[];
  /** IP addresses of reverse proxies, whose "X-Forwarded-For" header tells who the visitor is. */
  readonly trustedProxies: readonly string[];
  /**
   * Clients of an older version have to upgrade before they go on. Every build of ours has the same number, so a higher
   * one shuts out new pages, too.
   */
  readonly oldestClient: string;
  /** A program that takes each mail on its input, such as "/usr/sbin/sendmail -t". Without one, mails are files. */
  readonly mailCommand: string | undefined;
  /** Without such a program, also show each mail to whoever runs the service. */
  readonly printsMails: boolean;
  readonly mailFrom: string;
  /** Writes the names of what is used into the log. */
  readonly logsUsage: boolean;
  /** Who gets what writers report. Without an address the reports are only kept as files. */
  readonly supportEmail: string | undefined;
  /** A site that has the help articles, each below it by its name. Without one they are the service's own. */
  readonly helpUrl: string | undefined;
  /** A board for ideas. Without one they are written like any other request. */
  readonly featureRequestsUrl: string | undefined;
  /** The pages that somebody agrees to with an account. Without one, nothing speaks of it. */
  readonly termsUrl: string | undefined;
  readonly privacyUrl: string | undefined;
  /** How long a notification stays unseen before it is mailed to whoever wants that. */
  readonly notificationMailSeconds: number;
  /** Keys of the captcha that a sign-up has to answer, in builds that ask for one. */
  readonly captcha: { readonly siteKey: string; readonly secret: string } | undefined;
  /** The language model behind every AI feature. Without one, these aren't offered. */
  readonly model: ModelSettings | undefined;
  /** A server with better voices for the table read. Without one, the built-in voices read. */
  readonly speech: SpeechSettings | undefined;
  /** Who may vouch for a writer in place of a password. */
  readonly providers: Providers;
  /** Who finds addresses for a schedule's locations. Without one, they are typed by hand. */
  readonly places: ProviderSettings | undefined;
  /** Who forecasts the weather of a shooting day. */
  readonly weather: ProviderSettings | undefined;
  /** Who has the pictures for the weather on a call sheet; without it they are our own. */
  readonly weatherIcons: string | undefined;
  readonly featuresOff: readonly FeatureFlag[];
  /** Where the desktop app is offered; its builds lie below, at "/win", "/mac" and "/mac-arm64". */
  readonly downloadUrl: string | undefined;
  /** Where writers can have their scripts copied. Without it there are no cloud backups. */
  readonly drive: DriveSettings | undefined;
  readonly cloudBackupSeconds: number;
  /** A folder with the help videos, each an MP4 or WebM file with the name of its video. */
  readonly helpVideoDir: string | undefined;
  /** Starts video meetings for a draft. Without one there are none. */
  readonly meetings: MeetingProvider | undefined;
  /** Where the codes of the month's challenge are entered, and where progress is shared under which account. */
  readonly challenge: {
    readonly sweepstakesUrl?: string;
    readonly shareUrl?: string;
    readonly shareAccount?: string;
  };
  /** Where its Web API is. Without an OAuth client, writers connect with a key of their own. */
  readonly zotero: { readonly url: string; readonly oauth?: OAuthClient };
  readonly maxBodyBytes: number;
  readonly maxUploadBytes: number;
  /** Of one message of the realtime channel, all its pieces together. */
  readonly maxMessageBytes: number;
  /** Of all error reports and all that visitors have sent without a login, together. */
  readonly maxReportBytes: number;
  /** Of the reports of signed-in writers, which are never deleted. One account may fill a quarter. */
  readonly maxKeptReportBytes: number;
  /** Of all pictures and files that one account has brought. */
  readonly maxAccountFileBytes: number;
};

const here = dirname(fileURLToPath(import.meta.url));

/** The project's folder, from the source as well as from a built bundle. */
function projectDir(): string {
  for (let dir = here; dirname(dir) !== dir; dir = dirname(dir)) {
    if (existsSync(join(dir, "package.json"))) return dir;
  }
  return process.cwd();
}

/** A bundle of the service lies beside the client that was built with it. */
const clientDir = (): string => {
  const beside = join(here, "..", "client");
  return existsSync(join(beside, "index.html")) ? beside : join(projectDir(), "dist", "plumetta", "client");
};

const MB = 1024 * 1024;

/** The desktop application's windows. No other page can come from there. */
const desktopOrigin = `http://${flavourId}.localhost`;

export const defaultSettings = (): Settings => ({
  port: 4230,
  host: "127.0.0.1",
  dataDir: join(projectDir(), "data"),
  clientDir: clientDir(),
  flavour: flavourId,
  publicUrl: undefined,
  allowedOrigins: [desktopOrigin],
  reachablePrivateAddresses: [],
  trustedProxies: [],
  oldestClient: "0.0.0",
  mailCommand: undefined,
  printsMails: false,
  mailFrom: supportEmail,
  logsUsage: false,
  supportEmail: undefined,
  helpUrl: undefined,
  featureRequestsUrl: undefined,
  termsUrl: undefined,
  privacyUrl: undefined,
  notificationMailSeconds: 600,
  captcha: undefined,
  model: undefined,
  speech: undefined,
  providers: {},
  places: undefined,
  weather: undefined,
  weatherIcons: undefined,
  featuresOff: [],
  downloadUrl: undefined,
  drive: undefined,
  cloudBackupSeconds: 3600,
  helpVideoDir: undefined,
  meetings: undefined,
  challenge: {},
  zotero: { url: "https://api.zotero.org" },
  maxBodyBytes: 32 * MB,
  maxUploadBytes: 64 * MB,
  maxMessageBytes: 128 * MB,
  maxReportBytes: 256 * MB,
  maxKeptReportBytes: 1024 * MB,
  maxAccountFileBytes: 4096 * MB,
});

export class SettingsError extends Error {}

function featureNamed(name: string): FeatureFlag {
  const flag = `:${name.replace(/^:/, "")}`;
  if (isFeatureFlag(flag)) return flag;
  const known = featureFlags.map((each) => each.slice(1)).join(", ");
  throw new SettingsError(`FEATURES_OFF names "${name}", which is none of ${known}`);
}

function zoteroFrom(env: Readonly<Record<string, string | undefined>>, usualUrl: string): Settings["zotero"] {
  const { ZOTERO_CLIENT_KEY: key, ZOTERO_CLIENT_SECRET: secret } = env;
  const url = env["ZOTERO_OAUTH_URL"]?.replace(/\/+$/, "") || "https://www.zotero.org/oauth";
  return {
    url: env["ZOTERO_URL"]?.replace(/\/+$/, "") || usualUrl,
    oauth: key && secret ? { url, key, secret } : undefined,
  };
}

const webAddresses = [
  ...["PUBLIC_URL", "HELP_URL", "FEATURE_REQUESTS_URL", "TERMS_URL", "PRIVACY_URL"],
  ...["AI_URL", "AI_VIDEO_URL", "SPEECH_URL", "PLACES_URL", "WEATHER_URL"],
  ...["ZOTERO_URL", "ZOTERO_OAUTH_URL", "GDRIVE_CONSENT_URL", "GDRIVE_TOKEN_URL", "GDRIVE_API_URL"],
  ...["CHALLENGE_SWEEPSTAKES_URL", "CHALLENGE_SHARE_URL"],
];

function checkAddress(name: string, url: string | undefined): void {
  if (!url) return;
  // "localhost:8080" can be parsed, too.
  if (!/^https?:\/\//i.test(url) || !URL.canParse(url))
    throw new SettingsError(`${name} must be a web address that begins with "https://", not "${url}"`);
  const { origin, pathname } = new URL(url);
  if (name === "PUBLIC_URL" && pathname !== "/")
    throw new SettingsError(`PUBLIC_URL can't have a path: write "${origin}", not "${url}"`);
}

export function settingsFrom(env: Readonly<Record<string, string | undefined>>): Settings {
  const defaults = defaultSettings();
  const number = (name: string, fallback: number): number => {
    const text = env[name]?.trim();
    if (!text) return fallback;
    const value = Number(text);
    if (!Number.isSafeInteger(value) || value < 0)
      throw new SettingsError(`${name} must be a whole number, not "${text}"`);
    return value;
  };
  const list = (name: string) => (env[name] ?? "").split(/[\s,]+/).filter(Boolean);
  for (const name of webAddresses) checkAddress(name, env[name]?.trim());
  const address = (name: string): string | undefined => env[name]?.trim() || undefined;
  const provider = (name: string): ProviderSettings | undefined => {
    const url = address(`${name}_URL`);
    return url ? { url, key: env[`${name}_KEY`] || undefined } : undefined;
  };
  const publicUrl = address("PUBLIC_URL");
  const { CAPTCHA_SITE_KEY: siteKey, CAPTCHA_SECRET: secret } = env;
  const [speech, voices] = [provider("SPEECH"), list("SPEECH_VOICES")];
  if (speech && voices.length === 0)
    throw new SettingsError("SPEECH_URL needs SPEECH_VOICES, a list of voices");
  if (address("AI_URL") && !env["AI_MODEL"])
    throw new SettingsError("AI_URL needs AI_MODEL, the name of a model");
  const supportAddress = env["SUPPORT_EMAIL"]?.trim() || undefined;
  if (supportAddress && !/^[^\s@<>"&]+@[^\s@<>"&]+$/.test(supportAddress))
    throw new SettingsError(`SUPPORT_EMAIL must be an email address, not "${supportAddress}"`);
  const port = number("PORT", defaults.port);
  if (port > 65535) throw new SettingsError(`PORT must be below 65536, not ${port}`);
  const trustedProxies = list("TRUSTED_PROXIES");
  const noAddress = trustedProxies.find((address) => !isIP(address));
  if (noAddress) throw new SettingsError(`TRUSTED_PROXIES must list IP addresses, not "${noAddress}"`);
  return {
    port,
    host: env["HOST"] || defaults.host,
    dataDir: resolve(env["DATA_DIR"] || defaults.dataDir),
    clientDir: resolve(env["CLIENT_DIR"] || defaults.clientDir),
    flavour: defaults.flavour,
    publicUrl: publicUrl && new URL(publicUrl).origin,
    allowedOrigins: [desktopOrigin, ...list("ALLOWED_ORIGINS")],
    reachablePrivateAddresses: list("REACHABLE_PRIVATE_ADDRESSES"),
    trustedProxies,
    oldestClient: env["OLDEST_CLIENT"] || defaults.oldestClient,
    mailCommand: env["MAIL_COMMAND"]?.trim() || undefined,
    printsMails: true,
    captcha: asksForCaptcha && siteKey && secret ? { siteKey, secret } : undefined,
    model: modelSettingsFrom(env, number("AI_CONTEXT_CHARACTERS", 24_000)),
    speech: speech && {
      ...speech,
      url: speech.url.replace(/\/+$/, ""),
      model: env["SPEECH_MODEL"] ?? "",
      voices,
    },
    places: provider("PLACES"),
    weather: provider("WEATHER"),
    weatherIcons: env["WEATHER_ICON_URL"]?.replace(/\/+$/, "") || undefined,
    mailFrom: env["MAIL_FROM"] || defaults.mailFrom,
    logsUsage: env["LOG_USAGE"] === "1",
    supportEmail: supportAddress,
    helpUrl: address("HELP_URL")?.replace(/\/+$/, ""),
    featureRequestsUrl: address("FEATURE_REQUESTS_URL"),
    termsUrl: address("TERMS_URL"),
    privacyUrl: address("PRIVACY_URL"),
    notificationMailSeconds: number("NOTIFICATION_MAIL_SECONDS", defaults.notificationMailSeconds),
    providers: providersFrom(env, (message) => {
      throw new SettingsError(message);
    }),
    featuresOff: list("FEATURES_OFF").map(featureNamed),
    downloadUrl: env["DOWNLOAD_URL"]?.replace(/\/+$/, "") || undefined,
    drive: driveFrom(env),
    cloudBackupSeconds: defaults.cloudBackupSeconds,
    helpVideoDir: env["HELP_VIDEO_DIR"] ? resolve(env["HELP_VIDEO_DIR"]) : undefined,
    meetings: zoomProvider(env["ZOOM_CLIENT_ID"], env["ZOOM_CLIENT_SECRET"]),
    challenge: {
      sweepstakesUrl: provider("CHALLENGE_SWEEPSTAKES")?.url,
      shareUrl: provider("CHALLENGE_SHARE")?.url,
      shareAccount: env["CHALLENGE_SHARE_ACCOUNT"] || undefined,
    },
    zotero: zoteroFrom(env, defaults.zotero.url),
    maxBodyBytes: number("MAX_BODY_BYTES", defaults.maxBodyBytes),
    maxUploadBytes: number("MAX_UPLOAD_BYTES", defaults.maxUploadBytes),
    maxMessageBytes: number("MAX_MESSAGE_BYTES", defaults.maxMessageBytes),
    maxReportBytes: number("MAX_REPORT_BYTES", defaults.maxReportBytes),
    maxKeptReportBytes: number("MAX_KEPT_REPORT_BYTES", defaults.maxKeptReportBytes),
    maxAccountFileBytes: number("MAX_ACCOUNT_FILE_BYTES", defaults.maxAccountFileBytes),
  };
}
