import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import { localService } from "./service";

const folder = mkdtempSync(join(tmpdir(), "service-"));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

test.each([
  {
    name: "another program takes the port meanwhile",
    failsWhen: 'process.env.PORT !== "0"',
    complaint: '"Port " + process.env.PORT + " is taken by another program"',
  },
  {
    name: "the service of a killed application is still ending",
    failsWhen: "isFirst",
    complaint: '"Another running service already uses the data folder"',
  },
])("the service starts although $name", async ({ failsWhen, complaint }) => {
  const data = mkdtempSync(join(folder, "data-"));
  // An address left behind, where nothing is expected to answer: the service must be started, not
  // joined.
  writeFileSync(join(data, "address"), "http://127.0.0.1:1");
  const program = join(data, "service.cjs");
  // The `tried` file outlives each process, so only the first run sees `isFirst`. The message sent
  // at the end is what the parent takes as the URL.
  writeFileSync(
    program,
    `const tried = ${JSON.stringify(join(data, "tried"))};
    const { existsSync, writeFileSync } = require("node:fs");
    const isFirst = !existsSync(tried);
    writeFileSync(tried, "");
    if (${failsWhen}) {
      console.error(${complaint});
      process.exit(1);
    }
    process.send("http://localhost:4999");
    process.on("disconnect", () => process.exit());`,
  );
  const service = await localService(program, data);
  expect(service.url).toBe("http://localhost:4999");
  await service.stop();
});
