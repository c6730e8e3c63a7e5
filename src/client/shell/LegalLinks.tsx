import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { type ServiceFacts, serviceFacts } from "@model/product/service-facts";
import { Fragment } from "react";

type LegalLinksProps = {
  readonly terms: string;
  readonly privacy: string;
  /** Between the two. */
  readonly and: string;
};

const hasPages = (facts: ServiceFacts): boolean => Boolean(facts["terms-url"] || facts["privacy-url"]);

/** Whether whoever runs the service has pages that somebody could agree to. */
export const useHasLegalPages = (): boolean => hasPages(serviceFacts(useQuery(":extra-data")));

/** Links to the terms and the privacy policy, as far as they exist. They open beside what was typed. */
export function LegalLinks({ terms, privacy, and }: LegalLinksProps) {
  const { onEvent } = useApp();
  const facts = serviceFacts(useQuery(":extra-data"));
  const links = [
    { label: terms, href: facts["terms-url"] },
    { label: privacy, href: facts["privacy-url"] },
  ].filter(({ href }) => href);
  return links.map(({ label, href }, index) => (
    <Fragment key={label}>
      {index > 0 && and}
      <a href={href} onClick={onEvent(event(":open-link", { href: href!, target: "_blank" }))}>
        {label}
      </a>
    </Fragment>
  ));
}
