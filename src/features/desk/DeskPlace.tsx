// Whoever opens a draft waits for its text only, so the desk has a script of its own.
import { topic } from "@client/core/routes/topics";
import { loadLater } from "@client/core/start/later-code";
import { useApp, useQuery } from "@client/core/views/view";
import { isPlaced, Placed, placeView } from "@client/shell/places";
import { LoadingDots } from "@client/ui/displays/Dots";
import { useEffect, useReducer } from "react";

function DeskPlace() {
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  useEffect(() => {
    if (!isPlaced("desk/layout")) void loadLater(["DeskLayout"], () => import("./DeskLayout")).then(redraw);
  }, []);
  const isLoaded = useQuery(":desk/loaded?");
  return isLoaded && isPlaced("desk/layout") ? <Placed at="desk/layout" /> : <LoadingScreen />;
}

placeView("desk", DeskPlace);

function LoadingScreen() {
  const { text, transition } = useApp();
  const desk = useQuery(":desk/data");
  return (
    <div className="desk-loading">
      <LoadingDots color=":primary" />
      {desk?.["remote/error"] && (
        <button
          type="button"
          className="desk-retry"
          onClick={() => transition(topic(":desk"), { "force?": true })}
        >
          <b>{text("desk/error-fetching", "Error fetching desk")}</b>
          {desk["remote/loading?"] ? (
            <LoadingDots color=":primary" />
          ) : (
            text("desk/click-to-retry", "Click to retry")
          )}
        </button>
      )}
    </div>
  );
}
