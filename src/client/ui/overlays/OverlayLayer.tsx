import { createContext, type ReactNode, type SyntheticEvent, useCallback, useContext, useState } from "react";
import { createPortal } from "react-dom";
import { cell, useCellValue } from "../cell";

/** Where overlays of the views inside go; null on the page itself, undefined until the host's layer is there. */
const LayerContext = createContext<HTMLElement | null | undefined>(null);

/** The layers of the open modals, the topmost last. */
const modalLayers = cell<readonly HTMLElement[]>([]);

const pageLayer = () => document.getElementById("portal-container") ?? document.body;

type HostProps = { readonly children: ReactNode; readonly isModal?: boolean };

/**
 * Takes what is drawn above the views inside it. A native modal covers everything outside it, so every modal
 * brings a host of its own.
 */
export function OverlayHost({ children, isModal = false }: HostProps) {
  const [layer, setLayer] = useState<HTMLElement>();
  const attach = useCallback(
    (element: HTMLElement | null) => {
      if (!element) return;
      setLayer(element);
      if (isModal) modalLayers.set([...modalLayers.get(), element]);
      return () => modalLayers.set(modalLayers.get().filter((each) => each !== element));
    },
    [isModal],
  );
  return (
    <LayerContext value={layer}>
      {children}
      <div className="overlay-layer" ref={attach} />
    </LayerContext>
  );
}

const stop = (event: SyntheticEvent) => event.stopPropagation();

type LayerProps = {
  readonly children: ReactNode;
  /** Above every dialog, for notices; else above the views that this one stands in. */
  readonly isTopmost?: boolean;
};

/**
 * Draws above the views around it. React hands events of the content on to the view that draws it: clicks pass,
 * since a choice in a list closes it that way, but presses don't, or they would move the writer's selection.
 */
export function OverlayLayer({ children, isTopmost = false }: LayerProps) {
  const nearest = useContext(LayerContext);
  const topmost = useCellValue(modalLayers).at(-1) ?? null;
  const layer = isTopmost ? topmost : nearest;
  if (layer === undefined) return null;
  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps events from travelling on
    <div
      className="overlay-layer"
      onMouseDown={stop}
      onMouseUp={stop}
      onMouseMove={stop}
      onTouchStart={stop}
      onTouchMove={stop}
      onTouchEnd={stop}
    >
      <LayerContext value={layer}>{children}</LayerContext>
    </div>,
    layer ?? pageLayer(),
  );
}
