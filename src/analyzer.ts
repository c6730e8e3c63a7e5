import { startWorker } from "./analyzer/worker/start-worker";

startWorker(self);
