import { isApplePlatform } from "@client/core/start/environment";
import { useQuery } from "@client/core/views/view";
import { type ReactNode, useRef } from "react";

type Options = { readonly extensions: readonly string[]; readonly "multiple?"?: boolean };

/** The system's own dialog for choosing files. The input has to be drawn with whatever opens it. */
export function useFileDialog(
  { extensions, "multiple?": multiple = false }: Options,
  onFiles: (files: readonly File[]) => void,
): { readonly open: () => void; readonly input: ReactNode } {
  const input = useRef<HTMLInputElement>(null);
  // The picker of an iPhone or iPad greys out every file whose extension the system doesn't know.
  const takesAny = Boolean(useQuery(":system/finger-first?")) && isApplePlatform;
  return {
    open: () => input.current?.click(),
    input: (
      <input
        ref={input}
        type="file"
        hidden
        multiple={multiple}
        accept={takesAny ? "application/octet-stream" : extensions.map((each) => `.${each}`).join(",")}
        onChange={({ target }) => {
          const files = [...(target.files ?? [])];
          target.value = ""; // The same file can be chosen again.
          if (files.length > 0) onFiles(files);
        }}
      />
    ),
  };
}
