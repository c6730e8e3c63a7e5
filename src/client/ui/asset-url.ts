import { pageInputs } from "@client/core/start/page-inputs";
import { uploadHost } from "@model/product/build";
import { createContext } from "react";

/** The address of one of the page's own files, such as "/img/icons.svg". */
export const assetUrl = (path: string): string => pageInputs(window).assetUrl(path);

/** The whole address of what somebody has uploaded. It holds also on a page that the service didn't serve. */
export const uploadUrl = (path: string): string =>
  uploadHost || typeof window === "undefined" ? `${uploadHost}${path}` : pageInputs(window).url(path);

/** The page of controls has no service and brings its own pictures. */
export const UploadUrl = createContext(uploadUrl);
