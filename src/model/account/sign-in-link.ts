import { encode, print } from "@model/data";
import { flavourId } from "@model/product/build";

const base64 = (text: string): string => btoa(String.fromCharCode(...new TextEncoder().encode(text)));

/** The address that opens our app and signs it in with a token for one use. */
export const signInLink = (link: { readonly token: string; readonly [more: string]: unknown }): string =>
  `${flavourId}://signin?params=${base64(encode(link))}&ios=${base64(print(link))}`;
