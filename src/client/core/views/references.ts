import { getIn, type Path, print } from "@model/data";
import type { PathOperation } from "@model/operations/types";
import { component, kept } from "../loop/components";

/** A value that changes and tells its watchers; `watch` returns the function that ends the watching. */
export interface Reference<Value = unknown> {
  get(): Value;
  watch(changed: () => void): () => void;
}

abstract class Watched {
  private readonly watchers = new Set<() => void>();
  readonly dependents = new Set<Derived>();

  watch(changed: () => void): () => void {
    // Each watching is its own, also when one function watches twice.
    const watcher = () => changed();
    this.watchers.add(watcher);
    return () => this.watchers.delete(watcher);
  }

  /** Marks everything that is derived from this as outdated and collects whom to tell. */
  protected collect(into: Set<() => void>): void {
    for (const watcher of this.watchers) into.add(watcher);
    for (const dependent of this.dependents) dependent.outdate(into, this);
  }
}

class PathReference extends Watched implements Reference {
  constructor(private value: unknown) {
    super();
  }
  get(): unknown {
    return this.value;
  }
  set(value: unknown, into: Set<() => void>): void {
    if (value === this.value) return;
    this.value = value;
    this.collect(into);
  }
}

/**
 * An answer computed from others, once after each change of them. All references of a change are set before
 * anything is computed, so that no answer ever mixes old and new state.
 */
export class Derived extends Watched implements Reference {
  private value: unknown;
  private isCurrent = false;
  /** A place in the state has changed. Of an answer only the next look tells. */
  private hasChangedInput = true;
  /** The answers that the value was derived from; places are left out, so that no old document is kept. */
  private derivedFrom: readonly unknown[] = [];

  constructor(
    private readonly inputs: readonly Reference[],
    private readonly derive: (...answers: unknown[]) => unknown,
    private readonly isSame: (a: unknown, b: unknown) => boolean,
  ) {
    super();
    for (const input of inputs) if (input instanceof Watched) input.dependents.add(this);
  }
  get(): unknown {
    if (!this.isCurrent) {
      const inputs = this.inputs.map((input) => input.get());
      const answers = inputs.map((value, index) => this.inputs[index] instanceof Derived && value);
      if (this.hasChangedInput || answers.some((answer, index) => answer !== this.derivedFrom[index])) {
        const value = this.derive(...inputs);
        if (!this.isSame(value, this.value)) this.value = value;
        this.derivedFrom = answers;
        this.hasChangedInput = false;
      }
      this.isCurrent = true;
    }
    return this.value;
  }
  outdate(into: Set<() => void>, input: Watched): void {
    if (!(input instanceof Derived)) this.hasChangedInput = true;
    // Outdated already: whoever watches was told, and so was everything that is derived from this.
    if (!this.isCurrent) return;
    this.isCurrent = false;
    this.collect(into);
  }
}

/** Segments that are equal by value are one key. */
const keyOf = (segment: unknown): unknown =>
  typeof segment === "object" && segment !== null ? `\u0000${print(segment)}` : segment;

/** Values by path: finding one costs as much as the path is long. */
export class PathTree<Value> {
  value: Value | undefined;
  readonly children = new Map<unknown, PathTree<Value>>();
  constructor(readonly segment?: unknown) {}

  child(segment: unknown): PathTree<Value> | undefined {
    return this.children.get(keyOf(segment));
  }
  at(path: readonly unknown[]): PathTree<Value> {
    let node: PathTree<Value> = this;
    for (const segment of path) {
      const key = keyOf(segment);
      let next = node.children.get(key);
      if (!next) {
        next = new PathTree(segment);
        node.children.set(key, next);
      }
      node = next;
    }
    return node;
  }
}

/** The one reference of each state path that was ever asked for. */
export class PathReferences {
  private readonly root = new PathTree<PathReference>();

  /** The shared reference of a path, made from the state when it is new. */
  of(path: Path, state: unknown): Reference {
    const node = this.root.at(path);
    node.value ??= new PathReference(getIn(state, path));
    return node.value;
  }

  /** Brings the references above and below the touched paths up to date, then tells their watchers. */
  refresh(before: unknown, after: unknown, touched: Iterable<Path>): void {
    if (before === after) return;
    const changed = new Set<() => void>();
    for (const path of touched) this.follow(path, before, after, changed);
    for (const tell of changed) tell();
  }

  refreshAll(before: unknown, after: unknown): void {
    this.refresh(before, after, [[]]);
  }

  private follow(path: Path, before: unknown, after: unknown, changed: Set<() => void>): void {
    let node = this.root;
    let old = before;
    let current = after;
    for (const segment of path) {
      node.value?.set(current, changed);
      const next = node.child(segment);
      if (!next) return;
      node = next;
      old = getIn(old, [segment]);
      current = getIn(current, [segment]);
    }
    descend(node, old, current, changed);
  }
}

function descend(
  node: PathTree<PathReference>,
  before: unknown,
  after: unknown,
  changed: Set<() => void>,
): void {
  // What is the same value above is the same value below.
  if (before === after) return;
  node.value?.set(after, changed);
  for (const child of node.children.values()) {
    const path = [child.segment] as Path;
    descend(child, getIn(before, path), getIn(after, path), changed);
  }
}

/** The place that an operation changes. */
export const touchedPath = (operation: PathOperation): Path =>
  "unset" in operation ? [...operation.p, operation.unset as Path[number]] : operation.p;

declare module "../loop/components" {
  interface Components {
    readonly ":path-cursors": PathReferences;
    readonly ":derived-queries": PathTree<Reference>;
  }
}

component(":path-cursors", { start: () => new PathReferences(), resume: kept });
component(":derived-queries", { start: () => new PathTree<Reference>(), resume: kept });
