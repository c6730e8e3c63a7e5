// The package's main entry can't be bundled for a page.
declare module "hunspell-asm/dist/cjs/index.js" {
  export { loadModule } from "hunspell-asm";
}
