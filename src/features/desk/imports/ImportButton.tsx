/*
 * A button that opens the file dialog and passes the chosen file on with its name and a title made
 * from it, so `draft_two.pdf` gives the title "Draft Two".
 */
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { scriptExtensions } from "@model/files/import/file-names";
import { useFileDialog } from "./file-dialog";
import { titleOfName } from "./file-names";

type Props = {
  readonly children: string;
  readonly onFile: (file: File, names: { readonly filename: string; readonly title: string }) => void;
};

export function ImportButton({ children, onFile }: Props) {
  const { open, input } = useFileDialog({ extensions: scriptExtensions }, ([file]) => {
    if (file) onFile(file, { filename: file.name, title: titleOfName(file.name) });
  });
  return (
    <>
      <SecondaryButton onClick={open}>{children}</SecondaryButton>
      {input}
    </>
  );
}
