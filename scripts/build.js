import { createHash } from "node:crypto";
import { existsSync, readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { parseArgs } from "node:util";
import react from "@vitejs/plugin-react";
import { build as bundle } from "vite";
import { alias } from "./aliases.js";
import { constants, flavourNamed, flavours, version } from "./flavours.js";
import { Message, root } from "./install.js";
import {
  checkSize,
  firstScreenLimit,
  firstTextLimit,
  laterFiles,
  stylesOf,
  withImports,
} from "./script-files.js";

/**
 * @import { Environment, Flavour } from "./flavours.js"
 * @typedef {object} Product
 * @property {Flavour} [flavour]
 * @property {Environment} [environment]
 * @property {string} [folder] where the bundles go: client/, service/ and desktop-host/
 * @property {boolean} [watch] build again after each change
 * @property {string} [reloadAddress] what a page in development listens to
 */

/** @param {string} name an entry of src/ without its extension */
const entry = (name) => [`src/${name}.ts`, `src/${name}.tsx`].find((file) => existsSync(join(root, file)));

/** @param {Record<string, string | undefined>} entries */
const present = (entries) =>
  /** @type {Record<string, string>} */ (
    Object.fromEntries(
      Object.entries(entries).filter(([, file]) => file !== undefined && existsSync(join(root, file))),
    )
  );

/** The spelling's library has such a call, which never runs; in our own code the types find them. */
const worker = { rolldownOptions: { checks: { cannotCallNamespace: false } } };

/** What service and host run in threads of their own; `engines/jobs/heavy-job.ts` finds them by these names. */
const jobEntries = () =>
  Object.fromEntries(
    readdirSync(join(root, "src"), { recursive: true, encoding: "utf8" })
      .map((file) => file.replaceAll("\\", "/"))
      .filter((file) => file.endsWith(".job.ts") && !file.includes("/test-"))
      .map((file) => [`jobs/${file.slice(0, -".job.ts".length)}`, `src/${file}`]),
  );

/** The page's files keep their names; the map gives each an address that changes with its content. */
function assetAddresses() {
  const folder = join(root, "public");
  if (!existsSync(folder)) return {};
  const files = readdirSync(folder, { recursive: true, withFileTypes: true }).filter((file) => file.isFile());
  return Object.fromEntries(
    files.map((file) => {
      const path = join(file.parentPath, file.name);
      const address = path.slice(folder.length).replaceAll("\\", "/");
      const hash = createHash("sha256").update(readFileSync(path)).digest("hex").slice(0, 8);
      return [address, `${address}?${hash}`];
    }),
  );
}

/** For a quoted text inside a script, where "<" could end the element. @param {object} value */
const jsonInScript = (value) => JSON.stringify(JSON.stringify(value)).slice(1, -1).replaceAll("<", "\\u003c");

/**
 * Writes index.html for the bundles: their names, the styles and what the page says before the client runs.
 * @param {Required<Pick<Product, "flavour" | "reloadAddress">> & { isRelease: boolean }} product
 * @returns {import("vite").Plugin}
 */
function page({ flavour, reloadAddress, isRelease }) {
  return {
    name: "page",
    buildStart() {
      this.addWatchFile(join(root, "index.html"));
    },
    generateBundle: {
      order: "post",
      handler(_options, bundles) {
        const chunks = Object.values(bundles).filter((file) => file.type === "chunk");
        /** @param {string} name */
        const named = (name) => {
          // A shared chunk may be named as an entry is, after a package's file.
          const all = chunks.filter((chunk) => chunk.name === name);
          const chunk = all.find(({ isEntry, isDynamicEntry }) => isEntry || isDynamicEntry) ?? all[0];
          if (!chunk) throw new Error(`The build has no script "${name}"`);
          return chunk;
        };

        for (const ending of [".svg", "-128.png"]) {
          const logo = readFileSync(join(root, `src/assets/logo-${flavour}${ending}`));
          this.emitFile({ type: "asset", fileName: `img/logo${ending}`, source: logo });
        }

        const scripts = { client: named("client"), features: named("features"), analyzer: named("analyzer") };
        const first = withImports(scripts.client, chunks);
        const beforeText = [...Object.values(scripts), named("field-editor")];
        // Tests' builds aren't minified, so their sizes say nothing.
        if (isRelease) {
          checkSize(first, firstScreenLimit);
          checkSize(
            beforeText.flatMap((script) => withImports(script, chunks)),
            firstTextLimit,
          );
        }
        /** @type {Record<string, string>} */
        const values = {
          name: flavours[flavour].name,
          support: flavours[flavour].support,
          preloads: first
            .map(({ fileName }) => `<link rel="modulepreload" crossorigin="anonymous" href="/${fileName}">`)
            .join("\n    "),
          client: `/${scripts.client.fileName}`,
          analyzer: `/${scripts.analyzer.fileName}`,
          later: jsonInScript(laterFiles(chunks, scripts)),
          assets: jsonInScript(assetAddresses()),
          styles: stylesOf(first)
            .map((file) => `<link rel="stylesheet" href="/${file}">`)
            .join("\n    "),
          reload: reloadAddress
            ? `<script>new EventSource("${reloadAddress}").onmessage = () => location.reload();</script>`
            : "",
        };
        const source = readFileSync(join(root, "index.html"), "utf8").replace(/{{(\w+)}}/g, (_, name) => {
          const value = values[name];
          if (value === undefined) throw new Error(`index.html asks for {{${name}}}, which nothing gives`);
          return value;
        });
        this.emitFile({ type: "asset", fileName: "index.html", source });
      },
    },
  };
}

/**
 * Builds the product. With `watch` the bundlers keep running; they are returned in the order client, service.
 * @param {Product} [product]
 */
export async function build(product = {}) {
  const { flavour = flavourNamed(), environment = "prod", watch = false, reloadAddress = "" } = product;
  const folder = product.folder ?? join(root, "dist", flavour);
  // The bundler goes by this one when it chooses between the two builds of React and sets `import.meta.env.DEV`.
  process.env["NODE_ENV"] = environment === "dev" ? "development" : "production";
  const isRelease = environment === "prod" || environment === "staging";
  /** @type {import("vite").InlineConfig} */
  const common = {
    root,
    configFile: false,
    resolve: { alias },
    worker,
    logLevel: "warn",
    mode: environment === "dev" ? "development" : "production",
    define: constants(flavour, environment),
  };
  const watcher = watch ? {} : null;

  const client = bundle({
    ...common,
    plugins: [react(), page({ flavour, reloadAddress, isRelease })],
    build: {
      outDir: join(folder, "client"),
      emptyOutDir: true,
      sourcemap: true,
      minify: isRelease,
      watch: watcher,
      chunkSizeWarningLimit: 10_000,
      // Whatever is imported later has been fetched before (`loadLater`), and the analyzer has no page to put links into.
      modulePreload: false,
      rolldownOptions: {
        input: present({
          client: entry("client"),
          analyzer: entry("analyzer"),
          ...(isRelease ? {} : { controls: "controls.html", cookies: "cookies.html" }),
        }),
        output: {
          entryFileNames: `assets/[name]-${version}-[hash].js`,
          chunkFileNames: `assets/[name]-${version}-[hash].js`,
          assetFileNames: `assets/[name]-[hash][extname]`,
        },
      },
    },
  });

  const service = bundle({
    ...common,
    publicDir: false,
    build: {
      ssr: true,
      outDir: folder,
      emptyOutDir: false,
      sourcemap: true,
      minify: false,
      target: "node20",
      watch: watcher,
      rolldownOptions: {
        input: present({
          "service/main": "src/service/main.ts",
          "service/codes-off": "src/service/accounts/two-factor/turn-off-main.ts",
          "desktop-host/main": "src/desktop-host/main.ts",
          ...jobEntries(),
        }),
        output: { entryFileNames: "[name].js", chunkFileNames: "shared/[name]-[hash].js" },
      },
    },
  });
  return Promise.all([client, service]);
}

/**
 * Bundles single pages or modules, each to run alone in a browser or in Node.js.
 * @param {Record<string, string>} entries names and files
 * @param {{ folder: string, flavour?: Flavour, forNode?: boolean }} options
 */
export const buildEntries = (entries, { folder, flavour = flavourNamed(), forNode = false }) =>
  bundle({
    root,
    configFile: false,
    resolve: { alias },
    worker,
    logLevel: "warn",
    define: constants(flavour, "test"),
    plugins: [react()],
    build: {
      ssr: forNode,
      outDir: folder,
      emptyOutDir: true,
      sourcemap: true,
      minify: false,
      chunkSizeWarningLimit: 10_000,
      rolldownOptions: {
        input: Object.fromEntries(Object.entries(entries).map(([name, file]) => [name, join(root, file)])),
        output: { entryFileNames: "[name].js" },
        // A page may import at once what the client loads later.
        checks: { ineffectiveDynamicImport: false },
      },
    },
  });

export async function run() {
  const { values } = parseArgs({
    args: process.argv.slice(3),
    options: { flavour: { type: "string" }, folder: { type: "string" } },
  });
  const flavour = flavourNamed(values.flavour);
  const start = performance.now();
  try {
    await build({ flavour, ...(values.folder ? { folder: values.folder } : {}) });
  } catch (error) {
    // The bundler's message shows the place in our source; its own stack would only hide that.
    throw new Message(error instanceof Error ? (error.message.split("\n    at ")[0] ?? "") : String(error));
  }
  console.log(`Built ${flavours[flavour].name} in ${((performance.now() - start) / 1000).toFixed(1)} s`);
}
