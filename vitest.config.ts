import react from "@vitejs/plugin-react";
import { defineConfig } from "vitest/config";
import { constants, flavourNamed } from "./scripts/flavours.js";

export default defineConfig({
  plugins: [react()],
  define: constants(flavourNamed(), "test"),
  test: {
    silent: "passed-only",
    projects: [
      { extends: true, test: { name: "unit", include: ["src/**/*.test.{ts,tsx}"], testTimeout: 30_000 } },
      {
        extends: true,
        test: {
          name: "browser",
          include: ["test/**/*.test.ts"],
          globalSetup: "test/workshop.ts",
          testTimeout: 30_000,
          hookTimeout: 60_000,
        },
      },
    ],
  },
});
