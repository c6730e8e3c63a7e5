import { expect, test } from "vitest";
import { hashPassword, isPassword } from "./passwords";

test("a right password comes before those guesses whose network or account has seen wrong ones", async () => {
  const hash = await hashPassword("right");
  const done: string[] = [];
  const check = async (password: string, address: string, network: string) => {
    await isPassword(password, hash, [address, network]);
    done.push(password);
  };
  const guesses = () => ["e1", "e2", "e3"].map((network) => check("wrong", "ada", network));
  await Promise.all(guesses());
  done.length = 0;
  await Promise.all([...guesses(), check("new network", "ada", "home"), check("new account", "ben", "e1")]);
  // Two are under way already.
  expect(done.slice(2, 4).sort()).toEqual(["new account", "new network"]);
});
