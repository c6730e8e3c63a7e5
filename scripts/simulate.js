import { longRun } from "./long-run.js";

export const run = () => longRun("simulate");
