import { pageInputs } from "@client/core/start/page-inputs";
import { uploadHost } from "@model/product/build";
import { createContext } from "react";

/** The address of one of the page's own files, such as "/img/icons.svg". */
export const assetUrl = (path: string): string => pageInputs(window).assetUrl(path);

/** The address of what somebody has uploaded. The page of controls has no service and brings its own pictures. */
export const UploadUrl = createContext((path: string): string => `${uploadHost}${path}`);
