import { assetUrl } from "@client/ui/asset-url";
import { appName } from "@model/product/build";
import type { ReactNode } from "react";

type SignInFrameProps = {
  /** How far a new account has come. */
  readonly percentage?: number | undefined;
  /** Stands under the sheet. */
  readonly footer?: ReactNode;
  /** Where the logo leads. */
  readonly home?: string;
  readonly children: ReactNode;
};

/** The page of every account screen: one sheet on a stack of paper, under the logo. */
export function SignInFrame({ percentage = 0, footer, home, children }: SignInFrameProps) {
  const logo = <img src={assetUrl("/img/logo.svg")} width={36} height={36} alt={appName} />;
  return (
    <div className="sign-in-frame">
      <header className="sign-in-top">
        {home ? (
          <a href={home} className="flex">
            {logo}
          </a>
        ) : (
          logo
        )}
        <div className="sign-in-progress" style={{ width: `${percentage}%` }} />
      </header>
      <main className="sign-in-body">
        <div className="sign-in-stack">
          <div className="sign-in-sheet">{children}</div>
        </div>
        {footer && <p className="sign-in-footer">{footer}</p>}
      </main>
    </div>
  );
}
