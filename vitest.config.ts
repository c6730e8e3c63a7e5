import react from "@vitejs/plugin-react";
import { defineConfig } from "vitest/config";
import type { Reporter } from "vitest/node";
import { alias } from "./scripts/aliases.js";
import { constants, flavourNamed } from "./scripts/flavours.js";

// Timing is real in many tests, so `npm test` gives each a second try. The end of the report names those that needed
// it, and why: look for the race behind it.
const secondTries: Reporter = {
  onTestRunEnd(modules) {
    for (const { children } of modules)
      for (const test of children.allTests("passed"))
        for (const { message, stack, diff = "" } of test.result().errors ?? [])
          console.log(`"${test.fullName}" needed another try:\n${stack ?? message}\n${diff}`);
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
    // What takes seconds takes minutes on a busy machine.
    expect: { poll: { timeout: 60_000 } },
    testTimeout: 120_000,
    hookTimeout: 120_000,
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
