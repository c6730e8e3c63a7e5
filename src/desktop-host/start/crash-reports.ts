import { fieldsOf } from "@desktop-host/loop/topics";
import { decode, encode } from "@model/data";
import type { Host } from "./host";

/** Tells the service that a page or the host has crashed. Without a connection the log alone knows. */
export async function reportCrash(
  { service, version, log }: Pick<Host, "service" | "version" | "log">,
  crash: { readonly message: string; readonly stack?: string; readonly account_id: string | undefined },
): Promise<void> {
  try {
    const hello = await fetch(`${service}/hello`);
    const cookie = hello.headers.get("set-cookie")?.split(";")[0] ?? "";
    const token = String(fieldsOf(decode(await hello.text()))["csrf-token"]);
    await fetch(`${service}/debug/error`, {
      method: "POST",
      headers: { "content-type": "application/transit+json", "x-csrf-token": token, cookie },
      body: encode({ ...crash, context: "desktop-host", version }),
    });
  } catch (error) {
    log.warn("A crash could not be reported", error);
  }
}
