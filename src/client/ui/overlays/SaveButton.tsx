import { useQuery } from "@client/core/views/view";
import type { ComponentProps } from "react";
import { PrimaryButton } from "../buttons/buttons";

/** For a dialog that changes the open draft: the role of whoever is filling it in may be lowered meanwhile. */
export function SaveButton(props: ComponentProps<typeof PrimaryButton>) {
  const isReader = useQuery(":write-access?") === false;
  return <PrimaryButton {...props} disabled={props.disabled || isReader} />;
}
