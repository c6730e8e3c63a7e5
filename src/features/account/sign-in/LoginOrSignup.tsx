/*
 * Switches between signing up and signing in on one screen, starting with signing up. Both forms
 * get the same target, so the choice doesn't change where the user goes on.
 */
import { useApp } from "@client/core/views/view";
import { useState } from "react";
import { OtherWay } from "./form-parts";
import { LoginForm } from "./LoginForm";
import type { LoginTarget } from "./login";
import { LegalNotice } from "./providers";
import { SignupForm } from "./SignupForm";

/** Both ways to an account, for screens that need one before they can go on. */
export function LoginOrSignup({ target }: { readonly target?: LoginTarget }) {
  const { text } = useApp();
  // Only the chosen form is mounted. Switching therefore also ends the other one's effects, such
  // as the focus listener of `LoginForm`.
  const [isLogin, setIsLogin] = useState(false);
  return (
    <div className="sign-in-form">
      {isLogin ? <LoginForm target={target} /> : <SignupForm target={target} />}
      <p className="tc muted">
        {isLogin
          ? text("session/new-here", "New here?")
          : text("session/already-account", "Already have an account?")}{" "}
        <OtherWay onClick={() => setIsLogin(!isLogin)}>
          {isLogin ? text("session/sign-up", "Sign up") : text("session/sign-in", "Sign in")}
        </OtherWay>
      </p>
      <LegalNotice />
    </div>
  );
}
