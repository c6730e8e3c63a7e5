/*
 * Checks in which order waiting password checks are worked off, by noting each password as its
 * check ends.
 */
import { expect, test } from "vitest";
import { hashPassword, isPassword } from "./passwords";

test("a right password comes before those guesses whose network or account has seen wrong ones", async () => {
  const hash = await hashPassword("right");
  const done: string[] = [];
  const check = async (password: string, address: string, network: string) => {
    await isPassword(password, hash, [address, network]);
    done.push(password);
  };
  const networks = ["e1", "e2", "e3", "e4", "e5", "e6"];
  const guesses = () => networks.map((network) => check("wrong", "ada", network));
  await Promise.all(guesses());
  done.length = 0;
  // After the first round `ada` has 6 wrong passwords and each network 1. The repeated guesses
  // therefore weigh 7, `ada` from `home` 6 and `ben` from `e1` only 1.
  await Promise.all([...guesses(), check("new network", "ada", "home"), check("new account", "ben", "e1")]);
  // Two are under way already, and on a busy machine a later one may overtake.
  expect(done.slice(0, 6)).toEqual(expect.arrayContaining(["new account", "new network"]));
});
