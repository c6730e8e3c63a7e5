import { InvariantError, type Keyword } from "@model/data";
import { startOrder } from "@model/product/start-order";
import type { Host } from "./host";

/**
 * The long-lived parts of the host with their values. The folder that owns one declares and registers it:
 *
 *     declare module "@desktop-host/start/components" {
 *       interface Components { readonly ":app.system/updates": { check(): void } }
 *     }
 *     component(":app.system/updates", {
 *       uses: [":app.system/broadcast"],
 *       start: (parts, host) => ({ check() {} }),
 *     });
 */
// biome-ignore lint/suspicious/noEmptyInterface: the folders fill it
export interface Components {}

export type ComponentKey = keyof Components;

type Component<Key extends ComponentKey, Uses extends ComponentKey> = {
  /** What must have started before; it is handed to `start`. */
  readonly uses?: readonly Uses[];
  /** Components that start before this one when there are such. */
  readonly after?: readonly Keyword[];
  readonly start: (parts: Pick<Components, Uses>, host: Host) => Components[Key];
};

type AnyComponent = {
  readonly uses?: readonly Keyword[];
  readonly after?: readonly Keyword[];
  readonly start: (parts: never, host: Host) => unknown;
};

const components = new Map<Keyword, AnyComponent>();

/** Registers how a component starts. */
export function component<Key extends ComponentKey, Uses extends ComponentKey = never>(
  key: Key,
  spec: Component<Key, Uses>,
): void {
  components.set(key, spec as unknown as AnyComponent);
}

/** Starts every registered component after those that it uses, each once. */
export function startComponents(host: Host): Components {
  const links = new Map<Keyword, readonly Keyword[]>();
  for (const [key, { uses = [], after = [] }] of components) {
    if (!key.includes("/")) throw new InvariantError(`The component ${key} needs a namespace`);
    const missing = uses.find((used) => !components.has(used));
    if (missing) throw new InvariantError(`${key} refers to the missing component ${missing}`);
    links.set(key, [...uses, ...after.filter((each) => components.has(each))]);
  }
  const parts: Record<string, unknown> = {};
  for (const key of startOrder(links)) {
    try {
      parts[key] = components.get(key as Keyword)!.start(parts as never, host);
    } catch (cause) {
      throw new Error(`${key} could not start`, { cause });
    }
  }
  // Safe: every declared component is registered, and each has just started.
  return parts as unknown as Components;
}
