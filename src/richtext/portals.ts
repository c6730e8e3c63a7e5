import type { ReactNode } from "react";

export type Portal = {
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

  add(element: HTMLElement, render: () => ReactNode): void {
    this.list = [...this.list, { key: this.count++, element, render }];
    this.changed?.();
  }

  remove(element: Node): void {
    this.list = this.list.filter((portal) => portal.element !== element);
    this.changed?.();
  }
}
