import type { ReactNode } from "react";

type Portal = {
  readonly key: number;
  readonly element: HTMLElement;
  readonly render: () => ReactNode;
};

/** The elements inside an editor that React fills, so that their views have the application's context. */
export class Portals {
  private list: readonly Portal[] = [];
  private count = 0;
  private changed: (() => void) | undefined;

  readonly get = (): readonly Portal[] => this.list;

  readonly watch = (changed: () => void): (() => void) => {
    this.changed = changed;
    return () => {
      this.changed = undefined;
    };
  };

  fill(element: HTMLElement, render: () => ReactNode): void {
    const key = this.list.find((portal) => portal.element === element)?.key ?? this.count++;
    this.list = [...this.list.filter((portal) => portal.key !== key), { key, element, render }];
    this.changed?.();
  }

  remove(element: Node): void {
    this.list = this.list.filter((portal) => portal.element !== element);
    this.changed?.();
  }
}
