import { execFile } from "node:child_process";
import { join } from "node:path";
import type { Dialogs } from "@desktop-host/shell/shell";

type Ended = { readonly code: number; readonly output: string };

/** Ends with 0 when the writer agrees, with 1 when they don't. */
const zenity = (...args: readonly string[]): Promise<Ended> =>
  new Promise((resolve, reject) => {
    execFile("zenity", args, { maxBuffer: 1e6 }, (error, output) => {
      const code = error ? error.code : 0;
      // The line's end is not a part of the path.
      if (typeof code === "number") resolve({ code, output: output.replace(/\n$/, "") });
      else reject(error);
    });
  });

export const hasZenity = (): Promise<boolean> =>
  zenity("--version").then(
    ({ code }) => code === 0,
    () => false,
  );

const pathOf = ({ code, output }: Ended): string | undefined => (code === 0 && output ? output : undefined);

export const zenityDialogs: Dialogs = {
  async saveFile({ title, folder = "", name }) {
    const where = `--filename=${join(folder, name)}`;
    return pathOf(
      await zenity("--file-selection", "--save", "--confirm-overwrite", `--title=${title}`, where),
    );
  },
  async chooseFolder({ title, folder }) {
    const where = folder ? [`--filename=${folder}/`] : [];
    return pathOf(await zenity("--file-selection", "--directory", `--title=${title}`, ...where));
  },
  async ask({ title, message, buttons }) {
    const [first = "OK", second, ...others] = buttons;
    const isQuestion = second !== undefined;
    const { code, output } = await zenity(
      // Enter chooses the harmless one, too.
      ...(isQuestion ? ["--question", "--default-cancel", `--cancel-label=${first}`] : ["--info"]),
      "--no-markup",
      `--title=${title}`,
      `--text=${message}`,
      `--ok-label=${isQuestion ? second : first}`,
      ...others.map((label) => `--extra-button=${label}`),
    );
    const other = buttons.indexOf(output);
    if (other >= 0) return other;
    // Closing the question ends like its first button, which therefore must do no harm.
    return isQuestion && code === 0 ? 1 : 0;
  },
};
