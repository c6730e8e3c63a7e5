import { InvariantError } from "@model/data";
import { startOrder } from "@model/product/start-order";
import {
  type AnyComponent,
  type ComponentKey,
  type Components,
  registeredComponents,
  type System,
} from "../loop/components";
import type { Platform } from "./platform";

/** The failure of one component, told together with its key. */
export class StartError extends Error {
  override name = "StartError";
  constructor(
    readonly key: string,
    /** What had started before, such as the error tracker. */
    readonly started: Partial<System>,
    cause: unknown,
  ) {
    super(`${key} could not start`, { cause });
  }
}

type Links = ReadonlyMap<string, readonly string[]>;

type StartOptions = {
  /** Values that stand in for components; those are not started. */
  readonly given?: Partial<Components>;
  /** Only these components and what they use; all registered ones otherwise. */
  readonly only?: readonly ComponentKey[];
  /** The system that a development reload replaces. */
  readonly previous?: System;
};

function linksOf(registered: ReadonlyMap<string, AnyComponent>, options: StartOptions): Links {
  const given = options.given ?? {};
  const links = new Map<string, readonly string[]>();
  const add = (key: string, user: string): void => {
    if (links.has(key) || key in given) return;
    const spec = registered.get(key);
    if (!spec) throw new InvariantError(`${user} refers to the missing component ${key}`);
    const uses = spec.uses ?? [];
    links.set(key, uses);
    for (const used of uses) add(used, key);
  };
  for (const key of options.only ?? registered.keys()) add(key, "The system");
  // What a component merely follows counts once it is known which components there are.
  for (const [key, uses] of links) {
    const after = registered.get(key)?.after ?? [];
    links.set(
      key,
      [...uses, ...after].filter((used) => links.has(used)),
    );
  }
  return links;
}

/** Starts every component once, in dependency order. Throws a `StartError` that names the one that failed. */
export function startSystem(platform: Platform, options: StartOptions = {}): System {
  // There from the start: components hand it to the listeners that they install.
  const dispatch: System["dispatch"] = (event) =>
    (system[":dispatcher"] as Components[":dispatcher"]).dispatch(event);
  const system: Record<string, unknown> = { ...options.given, platform, dispatch };
  startInto(system, platform, options);
  // Safe: every declared component was started or given, or nothing in this system asks for it.
  return system as unknown as System;
}

/** Starts the components that were registered after the system's start. */
export function startAdded(system: System): void {
  // Safe: a system is a record of its components.
  startInto(system as unknown as Record<string, unknown>, system.platform, { given: system });
}

function startInto(system: Record<string, unknown>, platform: Platform, options: StartOptions): void {
  const registered = registeredComponents() as ReadonlyMap<string, AnyComponent>;
  for (const key of startOrder(linksOf(registered, options))) {
    const { start, resume } = registered.get(key)!;
    try {
      const previous = (options.previous as unknown as Record<string, unknown> | undefined)?.[key];
      system[key] =
        options.previous && resume
          ? resume(previous as never, system as never)
          : start(system as never, platform);
    } catch (error) {
      throw new StartError(key, system, error);
    }
  }
}
