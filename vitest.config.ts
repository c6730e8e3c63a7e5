import react from "@vitejs/plugin-react";
import { defineConfig } from "vitest/config";
import type { Reporter } from "vitest/node";
import { alias } from "./scripts/aliases.js";
import { constants, flavourNamed } from "./scripts/flavours.js";

// Timing is real in many tests. The report names one that needed another try, and why: look for the race behind it.
const retry = process.env["CI"] ? 2 : 0;

const secondTries: Reporter = {
  onTestCaseResult(test) {
    const { state, errors = [] } = test.result();
    if (state !== "passed") return;
    for (const { message, stack } of errors)
      console.log(`"${test.fullName}" needed another try:\n${stack ?? message}`);
  },
};

export default defineConfig({
  plugins: [react()],
  resolve: { alias },
  cacheDir: ".cache/vite",
  define: constants(flavourNamed(), "test"),
  test: {
    silent: "passed-only",
    reporters: ["default", secondTries],
    expect: { poll: { timeout: 15_000 } },
    // What takes seconds takes minutes on a busy machine.
    testTimeout: 120_000,
    hookTimeout: 120_000,
    retry,
    projects: [
      {
        extends: true,
        test: {
          name: "unit",
          include: ["src/**/*.test.{ts,tsx}"],
        },
      },
      {
        extends: true,
        test: {
          name: "browser",
          include: ["test/**/*.test.ts"],
          globalSetup: "test/workshop.ts",
          // A file keeps a browser and a service busy, so half of the cores are enough; the unit tests go first.
          maxWorkers: "50%",
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
});
