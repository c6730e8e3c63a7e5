/*
 * Loads the Turnstile script if the page doesn't have it yet, draws the widget into an empty box
 * and turns its callbacks into `:signup/captcha` events. One effect owns the timer, the script
 * element and the widget, and its cleanup releases all three. An event carries a token, an error
 * text or neither; neither means that there is no valid answer now.
 */
import { log } from "@client/core/errors/log";
import { event } from "@client/core/loop/events";
import { useApp } from "@client/core/views/view";
import { useEffect, useRef } from "react";

declare global {
  interface Window {
    turnstile?: { render(element: HTMLElement, options: object): string; remove(id: string): void };
  }
}

const SCRIPT = "https://challenges.cloudflare.com/turnstile/v0/api.js?render=explicit";
const LOAD_MS = 20_000;

/** The vendor's widget. Its answer stands in the sign-up form for as long as it is shown and valid. */
export function Captcha({ siteKey }: { readonly siteKey: string }) {
  const { dispatch, text } = useApp();
  const box = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // Belongs to one run of the effect, so late callbacks of an earlier run stay silent after a
    // new one has begun.
    let isShown = true;
    let widget: string | undefined;
    const tell = (status: { readonly token?: string; readonly error?: string } = {}) => {
      if (isShown) dispatch(event(":signup/captcha", status));
    };
    const notLoaded = () =>
      tell({ error: text("errors/captcha-load", "Verification could not load. Please try again.") });
    const timer = setTimeout(notLoaded, LOAD_MS);
    const render = () => {
      // The script can finish loading after the form has gone, when there is no box left to draw
      // into.
      if (!isShown || !box.current || !window.turnstile) return;
      clearTimeout(timer);
      try {
        widget = window.turnstile.render(box.current, {
          sitekey: siteKey,
          action: "signup",
          size: "compact",
          "response-field": false,
          callback: (token: string) => tell({ token }),
          "expired-callback": () => tell(),
          "timeout-callback": () => tell(),
          "error-callback": (code: unknown) => {
            log.warn("editor.components.session", "captcha", code);
            tell({ error: text("errors/captcha-failed", "Verification failed. Please try again.") });
          },
        });
      } catch {
        notLoaded();
      }
    };
    const script = document.createElement("script");
    tell();
    if (window.turnstile) render();
    else
      document.head.append(
        Object.assign(script, { src: SCRIPT, async: true, onload: render, onerror: notLoaded }),
      );
    return () => {
      // Has to come before `isShown` turns false, since `tell` drops whatever is reported after
      // that.
      tell();
      isShown = false;
      clearTimeout(timer);
      // Does nothing if the script was there already and this element was never attached.
      script.remove();
      if (widget !== undefined) window.turnstile?.remove(widget);
    };
  }, [dispatch, text, siteKey]);
  return <div ref={box} className="flex justify-center" />;
}
