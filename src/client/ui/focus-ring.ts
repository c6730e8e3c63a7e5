import { listenOnPage } from "@client/core/window/page-listeners";

// A dialog that a press has opened gives the focus to a button. Browsers ring that button if keys were used before,
// and a writer's last keys went into the text.
listenOnPage(({ platform }) => {
  const { document } = platform.window;
  const options = { capture: true, passive: true } as const;
  const root = document.documentElement;
  document.addEventListener("pointerdown", () => root.setAttribute("data-pointed", ""), options);
  document.addEventListener("keydown", () => root.removeAttribute("data-pointed"), options);
});
