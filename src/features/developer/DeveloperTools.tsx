/*
 * Lists the developer tools as buttons, with the product's version above them. The imports without
 * names are there for what they do on loading: `./checks`, for one, registers the handlers of its
 * events, which would otherwise go unanswered. A click hands its entry to `start`, which fails on
 * purpose, asks first or dispatches the events at once.
 */
import { event } from "@client/core/loop/events";
import { useApp } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { version } from "@model/product/build";
import { useState } from "react";
import "./checks";
import "./clean-text";
import { type Entry, entries } from "./entries";
import "./failures";
import "./generators";
import { PageMarks } from "./PageMarks";
import "./panel-events";
import "./test-data";

export default function DeveloperTools() {
  const { dispatch } = useApp();
  const [isCrashing, setIsCrashing] = useState(false);
  // Thrown while rendering, since React's error boundaries don't catch what a click handler
  // throws.
  if (isCrashing) throw new Error("The developer tools were told to fail");
  const start = ({ label, run, "asks?": asks }: Entry) => {
    // The two markers are strings and have to be tested before the loop, which would otherwise
    // dispatch them letter by letter.
    if (run === ":crash-view") setIsCrashing(true);
    else if (run === ":crash-click") throw "eventhandlererror";
    else if (asks) dispatch(event(":dev/ask", { label, events: run }));
    else for (const each of run) dispatch(each);
  };
  return (
    <section className="flex-col h-100">
      <header className="flex-c gap2 pa3">
        <h2 className="f6 semibold flex-g1">Dev Tools</h2>
        <span className="f8 muted">{version}</span>
      </header>
      <div className="flex-col gap1 ph3 pb3 overflow-auto">
        {entries.map((entry, index) =>
          entry ? (
            <SecondaryButton key={entry.label} small fullWidth onClick={() => start(entry)}>
              {entry.label}
            </SecondaryButton>
          ) : (
            // biome-ignore lint/suspicious/noArrayIndexKey: the list never changes
            <div key={index} className="flex-n bt b--ui-off mv1" />
          ),
        )}
      </div>
      <PageMarks />
    </section>
  );
}
