// Dialogs in a window of the browser, for a desktop that has none to offer.

import { readdir, stat } from "node:fs/promises";
import { homedir } from "node:os";
import { basename, dirname, join, resolve } from "node:path";
import type { Dialogs } from "@desktop-host/shell/shell";

/** What a dialog shows. `folders` and `path` belong to those that ask for a place. */
export type DialogContent = {
  readonly title: string;
  readonly message?: string;
  /**
   * Its presence, even as an empty string, makes the page draw the input and the folder list.
   */
  readonly path?: string;
  readonly folders?: readonly string[];
  /**
   * A press is told by its index here. The first is also what Enter in the path field means, and
   * stands rightmost, as the footer runs in reverse.
   */
  readonly buttons: readonly string[];
};

/**
 * Escape sends an object with no fields, so neither a button nor a folder is taken as chosen.
 */
type Pressed = { readonly button?: number; readonly folder?: string; readonly path?: string };

interface DialogWindow {
  show(content: DialogContent): void;
  close(): void;
}

/** Opens a window that shows a dialog and tells what is pressed there; nothing when it is closed. */
export type OpenDialog = (pressed: (what: Pressed | undefined) => void) => DialogWindow;

/** Runs in the dialog's page, so it has to stand alone. */
export function drawDialog(content: DialogContent, binding: string, isDark: boolean): void {
  const tell = (what: Pressed) =>
    (window as unknown as Record<string, (text: string) => void>)[binding]!(JSON.stringify(what));
  const make = (name: string, text = "") =>
    Object.assign(document.createElement(name), { textContent: text }) as HTMLElement;
  const style = make(
    "style",
    `:root { color-scheme: ${isDark ? "dark" : "light"}; font: 14px/1.5 system-ui, sans-serif; }
    body { color: CanvasText; background: Canvas; display: flex; flex-direction: column; gap: 12px; height: 100vh; margin: 0; padding: 16px; box-sizing: border-box; }
    p { margin: 0; white-space: pre-wrap; } input { font: inherit; padding: 6px; }
    ul { flex: 1; overflow: auto; margin: 0; padding: 0; list-style: none; border: 1px solid #8886; }
    li button { width: 100%; border: 0; background: none; text-align: left; } button { font: inherit; padding: 6px 12px; }
    footer { display: flex; flex-direction: row-reverse; gap: 8px; margin-top: auto; }`,
  );
  const parts: HTMLElement[] = [style];
  if (content.message !== undefined) parts.push(make("p", content.message));
  const path = make("input") as HTMLInputElement;
  // Reads the field at the moment of the press, so that what was typed counts and not what was
  // shown.
  const given = () => (content.path === undefined ? {} : { path: path.value });
  if (content.path !== undefined) {
    path.value = content.path;
    path.ariaLabel = "Path";
    const list = make("ul");
    for (const folder of content.folders ?? []) {
      const item = make("li");
      const open = make("button", folder);
      open.onclick = () => tell({ folder, path: path.value });
      item.append(open);
      list.append(item);
    }
    parts.push(path, list);
  }
  const footer = make("footer");
  for (const [button, label] of content.buttons.entries()) {
    const choose = make("button", label);
    choose.onclick = () => tell({ button, ...given() });
    footer.append(choose);
  }
  document.body.replaceChildren(...parts, footer);
  // Now: the page that the window starts with has its title in the body.
  document.title = content.title;
  // Assigned as a property, so that drawing again replaces the handler; added listeners would pile
  // up and tell each key several times. Enter counts only in the path field, since on a focused
  // button it already clicks that button.
  document.onkeydown = ({ key, target }) => {
    if (key === "Escape") tell({});
    if (key === "Enter" && target === path) tell({ button: 0, ...given() });
  };
  // For the question about replacing, the first button is "Cancel", so a hasty Enter overwrites
  // nothing.
  (content.path === undefined ? (footer.firstElementChild as HTMLElement) : path).focus();
}

const UP = "..";

/**
 * A folder that can't be read gives just "..", so there is still a way out of it. Hidden folders
 * are left out but can be typed.
 */
async function foldersIn(folder: string): Promise<readonly string[]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  const names = entries.filter((entry) => entry.isDirectory() && !entry.name.startsWith("."));
  return [UP, ...names.map(({ name }) => name).sort((a, b) => a.localeCompare(b))];
}

const isThere = (path: string): Promise<boolean> =>
  stat(path).then(
    () => true,
    () => false,
  );

/**
 * With the home folder /home/me, "~/a.pdf" becomes "/home/me/a.pdf", while "~other/a.pdf" keeps
 * its tilde and is resolved against the working directory like other relative paths.
 */
const absolute = (path: string): string => resolve(path.replace(/^~(?=\/|$)/, homedir()));

export function pageDialogs(open: OpenDialog): Dialogs {
  // Settles with the index of the button, or with undefined after Escape or when the window is
  // closed.
  const ask: Dialogs["ask"] = ({ title, message, buttons }) =>
    new Promise((settle) => {
      const dialog = open((what) => {
        dialog.close();
        settle(what?.button);
      });
      dialog.show({ title, message, buttons });
    });

  /** `name` is that of a new file; without one a folder is wanted. */
  const choosePlace = (title: string, start: string, name?: string): Promise<string | undefined> =>
    new Promise((settle) => {
      const show = async (folder: string, file: string | undefined) =>
        dialog.show({
          title,
          path: file === undefined ? folder : join(folder, file),
          folders: await foldersIn(folder),
          buttons: [name === undefined ? "Choose" : "Save", "Cancel"],
        });
      const dialog = open((what) => {
        // An empty field stays an empty string instead of resolving to the working directory, so
        // confirming it chooses nothing.
        const path = what?.path && absolute(what.path);
        // A step into a folder keeps the dialog open and starts from the path as typed. When
        // saving, "/a/b.pdf" with "Films" shows "/a/Films/b.pdf"; when choosing a folder, "/a"
        // with ".." shows "/", as `join` resolves the dots.
        if (what?.folder !== undefined && path) {
          const folder = name === undefined ? path : dirname(path);
          void show(join(folder, what.folder), name === undefined ? undefined : basename(path));
          return;
        }
        dialog.close();
        settle(what?.button === 0 && path ? path : undefined);
      });
      void show(start, name);
    });

  const dialogs: Dialogs = {
    ask,
    chooseFolder: ({ title, folder = homedir() }) => choosePlace(title, folder),
    async saveFile({ title, folder = homedir(), name }) {
      const path = await choosePlace(title, folder, name);
      if (!path || !(await isThere(path))) return path;
      const message = `"${basename(path)}" is there already. Replace it?`;
      // Index 1 is "Replace". Any other outcome, closing the question included, falls through to
      // the path dialog.
      if ((await ask({ title, message, buttons: ["Cancel", "Replace"] })) === 1) return path;
      // Starts over with the folder and name just refused, so the writer can change them; it goes
      // on until a free path, a yes or a cancelled path dialog ends it.
      return dialogs.saveFile({ title, folder: dirname(path), name: basename(path) });
    },
  };
  return dialogs;
}
