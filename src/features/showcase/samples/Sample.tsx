import { type AppEvent, event } from "@client/core/loop/events";
import type { ReactNode } from "react";

type SampleProps = { readonly name: string; readonly children: ReactNode; readonly isColumn?: boolean };

/** Some controls under the name of what they show. */
export const Sample = ({ name, children, isColumn }: SampleProps) => (
  <figure className="sample" aria-label={name}>
    <figcaption>{name}</figcaption>
    <div className={isColumn ? "flex-col gap2" : "flex-c flex-wrap gap2"}>{children}</div>
  </figure>
);

/** What the controls of this page do: they say so in its head. */
export const did = (what: string): AppEvent => event(":controls/did", { what });
