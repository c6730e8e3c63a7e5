import type { ServiceFacts } from "@model/product/service-facts";
import type { Service } from "@service/start";

type Teller = (service: Service) => ServiceFacts;

const tellers: Teller[] = [];

/** Registers what a subject tells every client, also a visitor's, about what this service can do. */
export const tellFacts = (teller: Teller): void => void tellers.push(teller);

export const factsOf = (service: Service): ServiceFacts =>
  Object.assign({}, ...tellers.map((teller) => teller(service)));

/** As the page at this address gets them. Our apps open the sign-in screens with "app=1" in the system's browser. */
export const pageFactsOf = (service: Service, { pathname, searchParams }: URL): ServiceFacts =>
  (pathname === "/login" || pathname === "/signup") && searchParams.get("app") === "1"
    ? { ...factsOf(service), "from-app?": true }
    : factsOf(service);
