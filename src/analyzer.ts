import { startWorker } from "@client/analyzer/worker/start-worker";

startWorker(self);
