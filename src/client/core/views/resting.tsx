import { type ComponentType, memo, useCallback, useMemo } from "react";
import type { Question } from "./queries";
import type { Reference } from "./references";
import { nothing } from "./subscriptions";
import { type App, AppContext, useApp } from "./view";

type Sleeper = { sleep(): void; wake(): void };

function restingApp(app: App) {
  const sleepers = new Set<Sleeper>();
  const known = new WeakMap<Reference, Reference>();
  let isResting = false;

  function resting(question: Question, first: Reference): Reference {
    let reference = first;
    const made: Reference = {
      get: () => reference.get(),
      watch(changed) {
        let stop = isResting ? undefined : reference.watch(changed);
        const sleeper: Sleeper = {
          sleep() {
            stop?.();
            stop = undefined;
          },
          wake() {
            // The old one may have been dropped meanwhile.
            reference = app.subscribe(question, { "no-fetch?": true });
            known.set(reference, made);
            stop = reference.watch(changed);
            changed();
          },
        };
        sleepers.add(sleeper);
        return () => {
          stop?.();
          sleepers.delete(sleeper);
        };
      },
    };
    known.set(first, made);
    return made;
  }

  return {
    app: {
      ...app,
      subscribe(question, options) {
        const reference = app.subscribe(question, options);
        return reference === nothing ? reference : (known.get(reference) ?? resting(question, reference));
      },
    } satisfies App,
    rest(isSkipped: boolean): void {
      if (isSkipped === isResting) return;
      isResting = isSkipped;
      for (const sleeper of sleepers) {
        if (isResting) sleeper.sleep();
        else sleeper.wake();
      }
    },
  };
}

type Ref = (element: HTMLElement | null) => void;

/**
 * A view whose element has `content-visibility: auto` and gets the `viewRef`. While the browser skips the element, all in
 * it rest: they keep what they show, for the browser's search and for Tab, and hear of no change.
 */
export const resting = <Props extends object>(View: ComponentType<Props & { readonly viewRef: Ref }>) =>
  memo(function Resting(props: Props) {
    const live = useApp();
    const { app, rest } = useMemo(() => restingApp(live), [live]);
    const viewRef = useCallback(
      (element: HTMLElement | null) => {
        const change = (event: Event) => {
          // Safe: this is what such an event is.
          if (event.target === element) rest((event as ContentVisibilityAutoStateChangeEvent).skipped);
        };
        element?.addEventListener("contentvisibilityautostatechange", change);
        return () => element?.removeEventListener("contentvisibilityautostatechange", change);
      },
      [rest],
    );
    return (
      <AppContext value={app}>
        <View {...props} viewRef={viewRef} />
      </AppContext>
    );
  });
