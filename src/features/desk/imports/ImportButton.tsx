import { useQuery } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { type ChangeEvent, useRef } from "react";
import { dialogExtensions, titleOfName } from "./imports";

type Props = {
  readonly children: string;
  readonly onFile: (file: File, names: { readonly filename: string; readonly title: string }) => void;
};

export function ImportButton({ children, onFile }: Props) {
  const input = useRef<HTMLInputElement>(null);
  // Its picker greys out every file whose extension the system doesn't know.
  const takesAny = useQuery(":system/platform?", ":ios");
  const choose = ({ target }: ChangeEvent<HTMLInputElement>) => {
    const file = target.files?.[0];
    if (file) onFile(file, { filename: file.name, title: titleOfName(file.name) });
  };
  return (
    <>
      <SecondaryButton onClick={() => input.current?.click()}>{children}</SecondaryButton>
      <input
        ref={input}
        type="file"
        hidden
        accept={takesAny ? "application/octet-stream" : dialogExtensions.map((each) => `.${each}`).join(",")}
        onChange={choose}
      />
    </>
  );
}
