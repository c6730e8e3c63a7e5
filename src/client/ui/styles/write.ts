// Writes the files that come out of the tokens and of the table of icons: npx tsx src/client/ui/styles/write.ts
import { mkdirSync, writeFileSync } from "node:fs";
import { fileURLToPath } from "node:url";
import { iconPage } from "../icons/page";
import { iconSprite } from "../icons/sprite";
import { styleSheet } from "./sheet";

const at = (path: string) => fileURLToPath(new URL(path, import.meta.url));

mkdirSync(at("../../../../public/img"), { recursive: true });
writeFileSync(at("./generated.css"), styleSheet());
writeFileSync(at("../../../../public/img/icons.svg"), iconSprite());
writeFileSync(at("../../../../public/style.html"), iconPage());
