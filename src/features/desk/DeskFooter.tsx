import { withoutSecrets } from "@client/core/loop/recorded-events";
import { useApp, useQuery } from "@client/core/views/view";
import { LegalLinks } from "@client/shell/LegalLinks";
import { entriesOf, print } from "@model/data";
import { companyLine } from "@model/product/build";
import { Fragment, useState } from "react";

/** What was stored holds the login, and people send pictures of this panel to support. The tables are just long. */
const leftOut = new Set(["storage", "storage-guest-tokens", "shortcuts-table", "path-watchers"]);

function written(value: unknown): string {
  if (typeof value !== "object") return typeof value === "function" ? "function" : String(value);
  try {
    return print(value);
  } catch {
    // Something of the page, which has no written form.
    return "object";
  }
}

function EnvironmentPanel() {
  const shown = Object.entries(useQuery(":env-info") ?? {}).filter(([key]) => !leftOut.has(key));
  const rows = Array.from(entriesOf(withoutSecrets(Object.fromEntries(shown))), ([key, value]) => ({
    key: String(key),
    value: written(value),
  }));
  return (
    <dl>
      {rows
        .sort((a, b) => a.key.localeCompare(b.key))
        .map(({ key, value }) => (
          <Fragment key={key}>
            <dt>{key}</dt>
            <dd>{value}</dd>
          </Fragment>
        ))}
    </dl>
  );
}

export function DeskFooter() {
  const { text } = useApp();
  const [showsInfo, setShowsInfo] = useState(false);
  const [first, ...rest] = companyLine;
  return (
    <footer className="desk-footer">
      {showsInfo && <EnvironmentPanel />}
      <p>
        <button type="button" tabIndex={-1} onClick={() => setShowsInfo(true)}>
          {first}
        </button>
        {rest.join("")}
      </p>
      <p>
        <LegalLinks
          terms={text("welcome/terms", "Terms of Service")}
          privacy={text("session/privacy", "Privacy Policy")}
          and=" | "
        />
      </p>
    </footer>
  );
}
