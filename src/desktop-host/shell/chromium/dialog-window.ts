import type { Attached } from "./chromium-window";
import type { Connection } from "./connection";
import { type DialogContent, drawDialog, type OpenDialog } from "./page-dialogs";
import { calling, readScreen, type Screen } from "./page-scripts";

const BINDING = "tellDialog";
/** One that asks for a place has a list of folders. */
const sizeFor = (content: DialogContent | undefined) => ({
  width: 560,
  height: content?.path === undefined ? 200 : 420,
});

/** Shows dialogs in windows of the browser. Each page has a binding of its own, which no other page gets. */
export function dialogWindows(
  browser: Connection,
  newWindow: (take: (attached: Attached) => void) => void,
  isDark: () => boolean,
): OpenDialog {
  /** By session; they hear what is pressed, and nothing when the window is closed. */
  const open = new Map<string, (text?: string) => void>();
  browser.on<{ name: string; payload: string }>("Runtime.bindingCalled", ({ name, payload }, sessionId) => {
    if (name === BINDING) open.get(sessionId ?? "")?.(payload);
  });
  browser.on<{ sessionId: string }>("Target.detachedFromTarget", ({ sessionId }) => {
    open.get(sessionId)?.();
    open.delete(sessionId);
  });

  return (pressed) => {
    let content: DialogContent | undefined;
    let attached: Attached | undefined;
    let isClosed = false;

    const ask = <Answer>(method: string, params?: object) =>
      browser.ask<Answer>(method, params, attached!.sessionId);
    const draw = () => {
      if (!content || !attached) return;
      ask("Runtime.evaluate", { expression: calling(drawDialog, content, BINDING, isDark()) }).catch(
        () => {},
      );
    };
    const close = () => {
      isClosed = true;
      const { targetId } = attached?.targetInfo ?? {};
      if (targetId) browser.ask("Target.closeTarget", { targetId }).catch(() => {});
    };

    async function take(window: Attached): Promise<void> {
      attached = window;
      const { targetId } = window.targetInfo;
      if (isClosed) return close();
      open.set(window.sessionId, (text) => {
        if (!isClosed) pressed(text === undefined ? undefined : JSON.parse(text));
      });
      await ask("Runtime.enable");
      await ask("Runtime.addBinding", { name: BINDING });
      await ask("Runtime.runIfWaitingForDebugger");
      const { windowId } = await browser.ask<{ windowId: number }>("Browser.getWindowForTarget", {
        targetId,
      });
      const { result } = await ask<{ result: { value: Screen } }>("Runtime.evaluate", {
        expression: `(${readScreen})()`,
        returnByValue: true,
      });
      const size = sizeFor(content);
      const screen = result.value;
      // In the middle; by itself it would lie in a corner, over the menu.
      const left = screen.left + Math.round((screen.width - size.width) / 2);
      const top = screen.top + Math.round((screen.height - size.height) / 2);
      await browser.ask("Browser.setWindowBounds", { windowId, bounds: { ...size, left, top } });
      draw();
    }
    newWindow((window) => void take(window).catch(() => pressed(undefined)));

    return {
      show(next) {
        content = next;
        draw();
      },
      close,
    };
  };
}
