import { event } from "@client/core/loop/events";
import { useApp } from "@client/core/views/view";
import { Icon } from "@client/ui/icons/Icon";
import { type Flag, useOpen } from "@client/ui/overlays/open-flag";
import type { ComponentProps, ReactNode } from "react";
import { EditableCell } from "../board/cells";

/** A caption over a value. */
export const Fact = ({ label, children }: { readonly label: string; readonly children: ReactNode }) => (
  <div className="inspector-fact">
    <span className="inspector-caption">{label}</span>
    {children}
  </div>
);

export const EditableFact = (cell: ComponentProps<typeof EditableCell>) => (
  <Fact label={cell.label}>
    <EditableCell {...cell} />
  </Fact>
);

type SectionProps = {
  readonly title?: string;
  /** At the right end of the title. */
  readonly tools?: ReactNode;
  readonly children?: ReactNode;
};

export const Section = ({ title, tools, children }: SectionProps) => (
  <section className="inspector-section">
    {title && (
      <header>
        <h3 className="inspector-caption">{title}</h3>
        {tools}
      </header>
    )}
    {children}
  </section>
);

type FoldProps = Omit<SectionProps, "title"> & {
  readonly title: ReactNode;
  readonly flag: Flag;
  /** The flag then means that it is closed. */
  readonly startsOpen?: boolean;
};

export function Fold({ title, flag, startsOpen = false, tools, children }: FoldProps) {
  const { dispatch } = useApp();
  const isOpen = useOpen(flag) !== startsOpen;
  return (
    <div className="inspector-fold">
      <header>
        <button type="button" aria-expanded={isOpen} onClick={() => dispatch(event(":ui/toggle", { flag }))}>
          <Icon icon=":phosphor/caret-down" size={12} />
          {title}
        </button>
        {tools}
      </header>
      {isOpen && children}
    </div>
  );
}
