import { mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import type { TestProject } from "vitest/node";
import { buildEntries } from "../scripts/build.js";
import { flavourNamed } from "../scripts/flavours.js";
import { root } from "../scripts/install.js";
import { buildProduct } from "./product";

declare module "vitest" {
  interface ProvidedContext {
    workshop: string;
  }
}

/**
 * Makes what the browser tests share, once for a run and only when a test asks for it: the
 * product in each flavour, single pages. Test files run in processes of their own, so they ask over HTTP.
 */
export default function setup(project: TestProject) {
  // Inside the project, where the built service finds its packages.
  mkdirSync(join(root, ".cache"), { recursive: true });
  const folder = mkdtempSync(join(root, ".cache/test-"));

  const makers: Record<string, (argument: string) => Promise<string>> = {
    product: (flavour) => buildProduct(flavourNamed(flavour), join(folder, flavour)),
    page: async (file) => {
      const target = join(folder, file.replace(/\W+/g, "-"));
      await buildEntries({ page: file }, { folder: target });
      return target;
    },
  };

  const made = new Map<string, Promise<string>>();
  const server = createServer(async (request, response) => {
    const url = decodeURIComponent(request.url ?? "");
    const [, kind = "", argument = ""] = /^\/(\w+)\/(.*)$/.exec(url) ?? [];
    try {
      const result = made.get(url) ?? makers[kind]!(argument);
      made.set(url, result);
      response.end(await result);
    } catch (error) {
      response.writeHead(500).end(error instanceof Error ? error.message : String(error));
    }
  });
  server.listen(0, "127.0.0.1", () => {});

  return new Promise<() => void>((resolve) => {
    server.once("listening", () => {
      project.provide("workshop", `http://127.0.0.1:${(server.address() as AddressInfo).port}`);
      resolve(() => {
        server.close();
        rmSync(folder, { recursive: true, force: true });
      });
    });
  });
}
