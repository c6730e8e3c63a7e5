// The reference implementation, which only the tests load.
declare module "transit-js" {
  const transit: {
    reader(kind: "json"): { read(text: string): unknown };
    writer(kind: "json"): { write(value: unknown): string };
  };
  export default transit;
}
