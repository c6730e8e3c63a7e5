import { randomUUID } from "node:crypto";
import { lstatSync, mkdirSync, readlinkSync, renameSync, rmSync, symlinkSync } from "node:fs";
import { connect, createServer, type Server } from "node:net";
import { tmpdir, userInfo } from "node:os";
import { join } from "node:path";

/** What the first process hears of a further launch: its arguments. */
export type FurtherLaunch = (args: readonly string[]) => void;

const MAX_LENGTH = 100_000;

/** A folder that no other account of this machine can enter, short enough for the name of a socket. */
export function privateFolder(name: string): string {
  const { uid } = userInfo();
  const folder = join(process.env["XDG_RUNTIME_DIR"] || tmpdir(), `${name}-${uid}`);
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const info = lstatSync(folder);
  const isOwn = info.isDirectory() && (uid < 0 || (info.uid === uid && (info.mode & 0o077) === 0));
  if (!isOwn) throw new Error(`${folder} belongs to somebody else or is open to others`);
  return folder;
}

/** Hands the arguments to the process behind the socket; false when nobody is there. */
function handOver(socket: string, args: readonly string[]): Promise<boolean> {
  return new Promise((resolve) => {
    const connection = connect(socket);
    connection.once("error", () => resolve(false));
    connection.once("data", () => {
      connection.destroy();
      resolve(true);
    });
    connection.write(`${JSON.stringify(args)}\n`);
  });
}

function listen(socket: string, heard: FurtherLaunch): Promise<Server> {
  const server = createServer((connection) => {
    let text = "";
    connection.setEncoding("utf8").on("error", () => {});
    connection.on("data", (piece: string) => {
      text += piece;
      if (text.length > MAX_LENGTH) connection.destroy();
      if (!text.endsWith("\n")) return;
      connection.end("ok");
      const args: unknown = JSON.parse(text);
      if (Array.isArray(args)) heard(args.map(String));
    });
  });
  return new Promise((resolve, reject) => {
    server.once("error", reject);
    server.listen(socket, () => resolve(server));
  });
}

const pause = () => new Promise((resolve) => setTimeout(resolve, 20));

const linkTarget = (link: string): string | undefined => {
  try {
    return readlinkSync(link);
  } catch {
    return undefined;
  }
};

/**
 * Makes this process the only one of its name, or tells the one that runs already what this launch was for.
 * Returns how to give the place up; nothing when another process has it.
 *
 * Every process listens on a socket of its own, and a link names the one that counts. The link of a process that
 * was killed may be replaced by whoever makes the folder named after it, which only one can.
 */
export async function becomeOnlyInstance(
  folder: string,
  name: string,
  args: readonly string[],
  heard: FurtherLaunch,
): Promise<(() => void) | undefined> {
  const link = join(folder, name);
  const own = join(folder, `${name}.${randomUUID().slice(0, 8)}`);
  const server = await listen(own, heard);
  const release = () => {
    // The link goes first: as long as somebody answers, nobody else replaces it.
    if (linkTarget(link) === own) rmSync(link, { force: true });
    server.close();
    rmSync(own, { force: true });
  };
  for (let attempt = 0; ; attempt++) {
    const first = linkTarget(link);
    try {
      if (first === undefined) symlinkSync(own, link);
      else {
        if (await handOver(first, args)) {
          release();
          return undefined;
        }
        const claim = `${first}.gone`;
        // Whoever made it may have been killed in turn.
        if (attempt > 250) rmSync(claim, { recursive: true, force: true });
        mkdirSync(claim);
        const isStill = linkTarget(link) === first;
        if (isStill) {
          symlinkSync(own, `${own}.link`);
          renameSync(`${own}.link`, link);
          rmSync(first, { force: true });
        }
        rmSync(claim, { recursive: true });
        if (!isStill) continue;
      }
      return release;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== "EEXIST") throw error;
      await pause(); // Another launch was faster.
    }
  }
}
