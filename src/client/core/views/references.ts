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
  private readonly dependents = new Set<Derived>();
  /** Whether somebody has looked since this came among the unwatched. */
  isAsked = false;

  /** One without a place is never dropped. */
  constructor(
    private readonly place?: PathTree<Reference>,
    private readonly unwatched?: Unwatched,
  ) {
    unwatched?.add(this);
  }

  watch(changed: () => void): () => void {
    // Each watching is its own, also when one function watches twice.
    const watcher = () => changed();
    this.watchers.add(watcher);
    return () => {
      this.watchers.delete(watcher);
      this.leave();
    };
  }

  addDependent(dependent: Derived): void {
    this.dependents.add(dependent);
  }
  removeDependent(dependent: Derived): void {
    this.dependents.delete(dependent);
    this.leave();
  }
  isUnwatched(): boolean {
    return this.watchers.size === 0 && this.dependents.size === 0;
  }
  private leave(): void {
    if (this.isUnwatched()) this.unwatched?.add(this);
  }
  /** Whoever asks next gets a new one. */
  drop(): void {
    this.place?.clear(this);
  }

  /** Marks everything that is derived from this as outdated and collects whom to tell. */
  protected collect(into: Set<() => void>): void {
    for (const watcher of this.watchers) into.add(watcher);
    for (const dependent of this.dependents) dependent.outdate(into, this);
  }
}

/** How long a reference stays, at the least, that nobody watches: a view that comes back finds its answer. */
const KEPT_MS = 30_000;
/** To drop so many takes a millisecond or two. */
const DROPPED_AT_ONCE = 1000;
const BETWEEN_STEPS_MS = 50;

/** The references that nobody watches and nothing is derived from. A long script has some for each of its lines. */
class Unwatched {
  private recent = new Set<Watched>();
  private old = new Set<Watched>();

  add(reference: Watched): void {
    reference.isAsked = false;
    this.recent.add(reference);
  }

  /** Drops some of those that were there at the last round. False once a new round has begun. */
  dropSome(): boolean {
    let count = 0;
    for (const reference of this.old) {
      if (++count > DROPPED_AT_ONCE) return true;
      this.old.delete(reference);
      if (!reference.isUnwatched() || this.recent.has(reference)) continue;
      if (reference.isAsked) this.add(reference);
      else reference.drop();
    }
    [this.old, this.recent] = [this.recent, this.old];
    return false;
  }
}

class PathReference extends Watched implements Reference {
  constructor(
    private value: unknown,
    ...place: ConstructorParameters<typeof Watched>
  ) {
    super(...place);
  }
  get(): unknown {
    this.isAsked = true;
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
    ...place: ConstructorParameters<typeof Watched>
  ) {
    super(...place);
    for (const input of inputs) if (input instanceof Watched) input.addDependent(this);
  }
  override drop(): void {
    super.drop();
    for (const input of this.inputs) if (input instanceof Watched) input.removeDependent(this);
  }
  get(): unknown {
    this.isAsked = true;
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
  constructor(
    readonly segment?: unknown,
    private readonly parent?: PathTree<Value>,
  ) {}

  child(segment: unknown): PathTree<Value> | undefined {
    return this.children.get(keyOf(segment));
  }
  at(path: readonly unknown[]): PathTree<Value> {
    let node: PathTree<Value> = this;
    for (const segment of path) {
      const key = keyOf(segment);
      let next = node.children.get(key);
      if (!next) {
        next = new PathTree(segment, node);
        node.children.set(key, next);
      }
      node = next;
    }
    return node;
  }
  /** Takes the value away if it is still here, with all that leads to nothing else. */
  clear(value: unknown): void {
    if (this.value !== value) return;
    this.value = undefined;
    for (let node: PathTree<Value> = this; node.parent; node = node.parent) {
      if (node.value !== undefined || node.children.size > 0) return;
      const key = keyOf(node.segment);
      if (node.parent.children.get(key) === node) node.parent.children.delete(key);
    }
  }
}

/** The one reference of each state path that is asked for. */
export class PathReferences {
  private readonly root = new PathTree<PathReference>();
  readonly unwatched = new Unwatched();

  /** The shared reference of a path, made from the state when it is new. */
  of(path: Path, state: unknown): Reference {
    const node = this.root.at(path);
    node.value ??= new PathReference(getIn(state, path), node, this.unwatched);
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

component(":path-cursors", {
  start(_, { window }) {
    const references = new PathReferences();
    const dropSome = () => {
      const isMore = references.unwatched.dropSome();
      window.setTimeout(dropSome, isMore ? BETWEEN_STEPS_MS : KEPT_MS);
    };
    dropSome();
    return references;
  },
  resume: kept,
});
component(":derived-queries", { start: () => new PathTree<Reference>(), resume: kept });
