/** The endings of files that become scripts or documents. */
export const scriptExtensions: readonly string[] = [
  "fountain",
  "txt",
  "docx",
  "fdx",
  "pdf",
  "edn",
  "md",
  "doc",
];

export const extensionOf = (name: string): string => /\.([^./]*)$/.exec(name)?.[1]?.toLowerCase() ?? "";

export const isScriptFile = (name: string): boolean => scriptExtensions.includes(extensionOf(name));
