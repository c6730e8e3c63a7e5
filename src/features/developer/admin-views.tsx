// Only administrators see these views, so nobody else loads them.
import { onTopic } from "@client/core/routes/topics";
import { loadLater } from "@client/core/start/later-code";
import { placeView } from "@client/shell/places";
import { placeSidebarTab } from "@client/shell/sidebar/panels";
import { type ComponentType, lazy, Suspense } from "react";

/**
 * `lazy` is called once for each view, outside the component that is returned. Inside it, each
 * render would make another component type, and React would mount the view afresh and lose its
 * state. The code is fetched at the first render, and until then `Suspense` shows nothing.
 */
function loaded(name: string, load: () => Promise<{ readonly default: ComponentType }>): ComponentType {
  const View = lazy(() => loadLater([name], load));
  return () => (
    <Suspense>
      <View />
    </Suspense>
  );
}

placeSidebarTab(":dev", {
  useFace: (text) => ({ label: text("sidebar/dev", "Dev") }),
  view: loaded("DeveloperTools", () => import("./DeveloperTools")),
});

onTopic(":admin/compare", { transition: () => ({}) });
placeView(
  "compare",
  loaded("CompareView", () => import("./CompareView")),
);
