/*
 * Follows one reader who never picks a language through sign-up, a first script, a password reset
 * and invitations, and checks the language of what she gets. The steps build on each other: mails
 * are found by their place in the list, and the settings changed near the end decide the language
 * of the invitations after them.
 */
import { field, mailsTo, newScript, signedUp, TestClient, testService } from "@service/test-client";
import { afterAll, beforeAll, expect, test } from "vitest";

let service: Awaited<ReturnType<typeof testService>>;
beforeAll(async () => {
  service = await testService({ flavour: "kestranepro" });
});
afterAll(() => service.close());

test("whoever never chose a language gets mails, pages and a first script in that of their windows", async () => {
  const mails = () => mailsTo(service.dataDir, "lea@example.com");
  const lea = new TestClient(service.url);
  await lea.hello();
  const french = { "accept-language": "fr-CH, fr;q=0.9, en;q=0.8" };
  lea.authToken = String(
    field((await lea.post("/signup", { email: "lea@example.com" }, french)).body, "token"),
  );
  expect(mails()[0]).toContain("Ouvrez ce lien pour confirmer votre adresse e-mail :");
  // The phrase is cut out of the link in the first mail, since it is handed out nowhere else.
  await lea.mutate(":accounts/confirm-email", { token: /welcome\/([\w-]+)/.exec(mails()[0]!)![1] });
  const { script } = await newScript(lea, { level: ":first-script" });
  expect((await lea.ask([":scripts", script])).title).toBe("Mon premier scénario");

  await lea.post("/password-reset", { email: "lea@example.com" });
  // The route answers before its mail has gone out, so the second mail has to be waited for.
  await expect.poll(() => mails().length).toBe(2);
  // This fetch asks for no language, so the French can only come from the account behind the
  // token.
  const page = await fetch(/http\S+password-reset\S+/.exec(mails()[1]!)![0]);
  expect(await page.text()).toContain("Choisissez un mot de passe");

  // Here it is the other way round: no account is named, and only the header asks for French.
  const sentLink = await fetch(`${service.url}/distro/deleted`, { headers: french });
  expect(await sentLink.text()).toContain("Ce lien ne fonctionne pas");

  const ada = await signedUp(service, "Ada");
  const shared = await newScript(ada, { title: "Low Water" });
  const invite = () =>
    ada.mutate(":invitations/create", {
      "script-id": shared.script,
      invitees: [{ email: "lea@example.com" }],
    });
  await invite();
  expect(mails().at(-1)).toContain("Ada vous a invité à collaborer à « Low Water ».");
  // Another browser shows English since, or French was chosen.
  const set = (name: string, v: string) =>
    lea.mutate(":account/update-settings", { changes: [{ p: [name], v }] });
  await set(":shown-locale", ":en");
  await invite();
  expect(mails().at(-1)).toContain('Ada has invited you to collaborate on "Low Water".');
  // The shown language is still English at this point, so this proves that a chosen one outranks
  // it.
  await set(":locale", ":fr");
  await invite();
  expect(mails().at(-1)).toContain("Ada vous a invité");
});
