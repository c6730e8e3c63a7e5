import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { equal, print } from "@model/data";
import type { MouseEvent, ReactNode } from "react";
import { type Action, useAction } from "../buttons/action";
import { BetaBadge } from "../displays/small-views";
import { Icon } from "../icons/Icon";
import { usePresence } from "../instance";
import type { Setting } from "../interface-state";
import type { Flag } from "../overlays/open-flag";
import { classes } from "../styles/colors";

type AccordionHeader = {
  readonly label: string;
  /** Names the section; else its label does. */
  readonly "popover-flag"?: Flag;
  readonly subtitle?: ReactNode;
  readonly "beta?"?: boolean;
  readonly "on-click"?: Action<MouseEvent>;
};

type AccordionProps = {
  readonly sections: readonly (readonly [header: AccordionHeader, body: ReactNode])[];
  /** The interface value that names the open section. */
  readonly settingFlag: Setting;
  readonly noTopBorder?: boolean;
};

/** Sections under each other, of which one at most is open. */
export function Accordion({ sections, settingFlag, noTopBorder }: AccordionProps) {
  if (!sections.every((section) => section.length === 2)) {
    throw new Error("Assert failed: every section is a pair");
  }
  if (!settingFlag) throw new Error("Assert failed: setting-flag");
  const open = useQuery(":ui/setting-value", settingFlag);
  const { dispatch } = useApp();
  return (
    <div className={classes("accordion", !noTopBorder && "bt b--ui-off")}>
      {sections.map(([header, body]) => {
        const key: Flag = header["popover-flag"] ?? `:ui/accordion--${header.label.replaceAll(" ", "-")}`;
        const isOpen = equal(key, open);
        return (
          <Collapsible
            key={print(key)}
            header={header}
            isOpen={isOpen}
            onToggle={() =>
              dispatch(event(":ui/set-value", { setting: settingFlag, value: isOpen ? null : key }))
            }
          >
            {body}
          </Collapsible>
        );
      })}
    </div>
  );
}

type CollapsibleProps = {
  readonly header: AccordionHeader;
  readonly isOpen: boolean;
  readonly onToggle: () => void;
  readonly children: ReactNode;
};

function Collapsible({ header, isOpen, onToggle, children }: CollapsibleProps) {
  const run = useAction();
  // The body stays until the section has closed over it.
  const { isPresent } = usePresence(isOpen, 300);
  const onClick = header["on-click"];
  return (
    <section className={classes("accordion-section", isOpen && "is-open")}>
      {/* biome-ignore lint/a11y: the caret at its end is the button for the keyboard */}
      <div className="accordion-head" onClick={onToggle}>
        <span className="minw-0">
          <span className="flex-c gap2">
            <button
              type="button"
              disabled={!onClick}
              className={classes("tl f6", isOpen && "semibold", !onClick && "pe-n")}
              onClick={onClick && ((click) => run(onClick, click))}
            >
              {header.label}
            </button>
            {header["beta?"] && <BetaBadge />}
          </span>
          {header.subtitle && !isOpen && <span className="db f7 text-strong-muted">{header.subtitle}</span>}
        </span>
        <button
          type="button"
          aria-expanded={isOpen}
          aria-label={header.label}
          className="flex-cc flex-n br1"
          style={{ transform: isOpen ? "none" : "rotate(90deg)", transition: "transform 100ms ease" }}
          onClick={(click) => {
            click.stopPropagation();
            onToggle();
          }}
        >
          <Icon icon=":chevron/down" size={16} color=":muted" />
        </button>
      </div>
      <div className="accordion-body">
        <div>{isPresent && <div className="pb3">{children}</div>}</div>
      </div>
    </section>
  );
}
