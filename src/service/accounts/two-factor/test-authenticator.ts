import { type TestClient, thenOf } from "@service/test-client";
import jsQR from "jsqr";
import { URI } from "otpauth";
import { PNG } from "pngjs";

/** An authenticator app that has scanned the picture, given in Base64. */
export function authenticatorOf(picture: unknown) {
  const { data, width, height } = PNG.sync.read(Buffer.from(String(picture), "base64"));
  const generator = URI.parse(jsQR(new Uint8ClampedArray(data), width, height)!.data);
  return {
    /** The code of now, or of so many half minutes later. */
    code: (steps = 0): string => generator.generate({ timestamp: Date.now() + steps * 30_000 }),
  };
}

/** Uses up the code of now. */
export async function turnCodesOn(client: TestClient) {
  const started = thenOf(await client.mutate(":accounts/start-2fa"));
  const app = authenticatorOf(started["qr-code"]);
  await client.mutate(":accounts/confirm-2fa", { otp: app.code() });
  return { app, phrase: String(started["reset-token"]) };
}
