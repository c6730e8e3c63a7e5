import { SettingsError, settingsFrom } from "./settings";
import { type Service, startService } from "./start";

function explain(error: unknown): string {
  if (error instanceof SettingsError) return error.message;
  const { code, port } = error as { code?: string; port?: number };
  if (code === "EADDRINUSE")
    return `Port ${port} is taken by another program. Choose another one, for example: PORT=${(port ?? 0) + 1} npm start`;
  if (code === "EACCES") return `This account may not listen on port ${port} or write to the data folder.`;
  return error instanceof Error ? (error.stack ?? error.message) : String(error);
}

let service: Service;
try {
  service = await startService(settingsFrom(process.env));
} catch (error) {
  console.error(explain(error));
  process.exit(1);
}
console.log(`Open ${service.url}`);
console.log(`Data: ${service.settings.dataDir}`);

let isStopping = false;
const stop = () => {
  if (isStopping) process.exit(1);
  isStopping = true;
  service.close().then(
    () => process.exit(0),
    (error: unknown) => {
      console.error(error);
      process.exit(1);
    },
  );
};
process.on("SIGINT", stop);
process.on("SIGTERM", stop);
