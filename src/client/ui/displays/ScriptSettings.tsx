import { useMay } from "@client/core/views/use-may";
import { useApp, useQuery } from "@client/core/views/view";
import type { ReactNode } from "react";
import "./setting-row.css";

/** Settings that a script has for all its drafts. Off, with the reason, for who may not change the script. */
export function ScriptSettings({ children }: { readonly children: ReactNode }) {
  const { text } = useApp();
  const isWritable = useQuery(":write-access?");
  const mayChange = useMay(":scripts/update");
  return (
    <fieldset className="script-settings" disabled={!mayChange || isWritable === false}>
      {!mayChange && (
        <p className="setting-description mb2">
          {text("rights/whole-script", "Only who may edit the whole script can change this.")}
        </p>
      )}
      {children}
    </fieldset>
  );
}
