// What `npm run codes-off` runs.
import { settingsFrom } from "@service/settings";
import { DataFolderError, openStore } from "@service/storage/store";
import "../records";
import { turnOffByPhrase } from "./codes";

const [email = "", ...words] = process.argv.slice(2);

try {
  const store = openStore(settingsFrom(process.env).dataDir);
  const isDone = turnOffByPhrase(store, email, words.join(" "));
  store.close();
  if (isDone) console.log(`${email} now signs in without two-factor codes.`);
  else console.error("No account with two-factor codes has this address and this phrase.");
  process.exitCode = isDone ? 0 : 1;
} catch (error) {
  if (!(error instanceof DataFolderError)) throw error;
  console.error(error.message);
  process.exitCode = 1;
}
