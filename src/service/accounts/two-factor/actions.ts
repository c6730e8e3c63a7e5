import { appName } from "@model/product/build";
import { serveAction } from "@service/requests/registry";
import { fieldsOf, optionalText, refused } from "@service/requests/request-checks";
import { sealed } from "@service/storage/secrets";
import { Secret, TOTP } from "otpauth";
import QRCode from "qrcode";
import { randomPhrase } from "../phrases";
import { spendTokensOf } from "../sessions";
import { withAccount } from "../view";
import { changeSecrets, hashPhrase, needsCode, setTwoFactor, spendCode } from "./codes";

const codeIn = (params: unknown): string => optionalText(fieldsOf(params), "otp", 20);
const wrongCode = () => refused("Wrong one-time-password");

serveAction(":accounts/start-2fa", async ({ store, settings, account }) => {
  if (!account["confirmed-at"]) throw refused("Please confirm your email address first.");
  if (needsCode(store, account.id)) throw refused("Two-factor authentication is already on.");
  const secret = new Secret({ size: 20 });
  const phrase = `${randomPhrase()}-${randomPhrase()}`;
  changeSecrets(store, account.id, {
    "pending-two-factor": {
      "sealed-secret": sealed(settings.dataDir, secret.base32),
      "phrase-hash": hashPhrase(phrase),
    },
  });
  const address = new TOTP({ issuer: appName, label: account.email, secret }).toString();
  const picture = await QRCode.toBuffer(address, { scale: 8 });
  return { then: { "qr-code": picture.toString("base64"), "reset-token": phrase } };
});

serveAction(":accounts/confirm-2fa", async (request, params) => {
  const { store, account } = request;
  if (!(await spendCode(request, account.id, codeIn(params), "pending-two-factor"))) throw wrongCode();
  // The link of the first mail signs in without a code.
  spendTokensOf(store, account.id, ":confirm-email");
  const pending = store.get(":account-secrets", account.id)?.["pending-two-factor"];
  // Another request may have confirmed it meanwhile, and this one must not undo that.
  if (!pending) throw wrongCode();
  return withAccount(request, setTwoFactor(store, account.id, pending));
});

serveAction(":accounts/remove-2fa", async (request, params) => {
  const { store, account } = request;
  if (!(await spendCode(request, account.id, codeIn(params)))) throw wrongCode();
  return withAccount(request, setTwoFactor(store, account.id, undefined));
});
