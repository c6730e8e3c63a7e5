// One account sends each action and message with odd values in each of its fields, and each query with odd ids.
// Meanwhile somebody else writes.
import { randomUUID } from "node:crypto";
import { dict, type Keyword, setOf } from "@model/data";
import { servedIds } from "@service/requests/registry";
import "@service/features";
import type { Answer, TestClient } from "@service/test-client";
import type { Product } from "../../product";
import { AT_ONCE, allHandled, isLast, LONGEST_MS, NEW_LINE, typist } from "./floods";
import { type Payload, payloadFor, twoWriters, type World, worldOf } from "./requests";

const nested = (depth: number): unknown => (depth === 0 ? 1 : [nested(depth - 1)]);

/** What is looked through again from each of its signs takes seconds. */
const rows = ["-", " ", "a", "(", "\n"].map((sign) => `é${sign.repeat(100_000)}`);

const oddValues = ({ ids }: World): readonly unknown[] => [
  ...[null, true, "", "x", "\ud800", "a\0b", "x".repeat(9999), "2026-02-31", "../../../etc/passwd"],
  ...["__proto__", ":__proto__", ":constructor", ":0x", "javascript:alert(1)"],
  ...[0, -1, 0.5, 1e300, Number.MAX_SAFE_INTEGER, Number.NaN, Number.POSITIVE_INFINITY, 10n ** 40n],
  ...[new Date(Number.NaN), new Date(8.64e15)],
  ...[[], [null], nested(50), {}, { t: "x", ms: [{ start: 5, end: 2, marks: {} }] }, setOf([1, "x"])],
  ...[dict([[null, null]]), dict([[[1, 2], 1]]), [{ p: [":any", ":0x"], v: 1 }]],
  ...[...rows, ...rows.map((t) => ({ t }))],
  ...[randomUUID(), [randomUUID()], ids["draft-id"], [ids["script-id"], ids["script-id"]], ids["folder-id"]],
];

/** 200 as long as Eve reaches all that she has. */
async function worstStatus(eve: TestClient, { ids }: World): Promise<number> {
  const own = [":draft", ":script", ":project"].map((kind) => [`${kind}s`, ids[`${kind.slice(1)}-id`]]);
  const all = [[":desk"], [":current-account"], ...own].map((query) => eve.query(...query));
  return Math.max(...(await Promise.all(all)).map(({ status }) => status));
}

type Send = () => Promise<Answer | undefined>;

/** Tells what fails, and gives how many do. */
export async function oddRequests(product: Product, only: string): Promise<number> {
  const [ada, eve] = await twoWriters(product);
  let world = await worldOf(ada, eve);
  const { longestWait, end } = await typist(ada, product);
  const { queries, actions, messages } = servedIds();
  const refused: Keyword[] = [];
  const post = (body: Payload): Promise<Answer> => eve.post("/data", body, NEW_LINE);
  const queried = (id: Keyword): readonly Send[] =>
    oddValues(world)
      .flatMap((odd) => [[odd], [world.ids["draft-id"], odd]])
      .map((given) => () => post({ query: [id, ...given], topic: [":desk"] }));
  const inEachField = async (id: Keyword): Promise<readonly Send[]> => {
    const isMessage = messages.includes(id);
    const send = async (field: string, odd: unknown) => {
      const payload = { ...payloadFor(id, world), [field]: odd };
      return isMessage ? void eve.send(id, payload) : post({ mutation: [id, payload] });
    };
    if (!isMessage && (await send("any", 1))?.status !== 200) refused.push(id);
    const sends: Send[] = [];
    for (const [place, field] of Object.keys(payloadFor(id, world)).entries()) {
      // What takes this isn't read. No message tells, so each of its fields gets some of the values.
      const isRead = isMessage || (await send(field, nested(50)))?.status !== 200;
      const odd = oddValues(world).filter((_, k) => isRead && (!isMessage || (k + place) % 6 === 0));
      sends.push(...odd.map((value) => () => send(field, value)));
    }
    return sends;
  };
  const faults: string[] = [];
  const tried = [...queries, ...actions, ...messages].filter(
    // Each wrong code waits longer than the one before.
    (id) => !isLast(id) && !id.endsWith("-2fa") && new RegExp(only).test(id),
  );
  for (const id of tried) {
    const statuses: (number | undefined)[] = [];
    const wait = await longestWait(async () => {
      const requests = queries.includes(id) ? queried(id) : await inEachField(id);
      for (let at = 0; at < requests.length; at += AT_ONCE)
        await Promise.all(
          requests.slice(at, at + AT_ONCE).map(async (send) => statuses.push((await send())?.status)),
        );
      await allHandled(eve);
    });
    const worst = await worstStatus(eve, world);
    const found = [
      statuses.some((status = 0) => status >= 500) && "is answered with an error",
      wait > LONGEST_MS && "keeps others waiting",
      worst >= 500 && "leaves something that can't be opened",
    ].filter((fault) => fault !== false);
    faults.push(...found.map((fault) => `${id} ${fault}`));
    const taken = statuses.filter((status) => status === 200).length;
    console.log(`${id}: ${taken} of ${statuses.length} taken, ${Math.round(wait)} ms ${found.join(", ")}`);
    if (worst > 200) world = await worldOf(ada, eve);
  }
  await end();
  eve.close();
  console.log(`Refused without anything odd: ${refused.join(" ") || "none"}`);
  console.log(`${faults.length} faults in ${tried.length} names\n${faults.join("\n")}`);
  return faults.length;
}
