/*
 * Shows the help video held by `:videos/state` in a modal, and reports its end, its failure and a
 * click beside it as events. Whether the modal closes is decided by the state, not here.
 */
import { event } from "@client/core/loop/events";
import { pageInputs } from "@client/core/start/page-inputs";
import { useApp, useQuery } from "@client/core/views/view";
import { Modal } from "@client/ui/overlays/Modal";
import { useState } from "react";
import { PLAYER_ID } from "./video-events";

function Player({ path }: { readonly path: string }) {
  const { dispatch, text } = useApp();
  // Stays true until the first data arrives; until then the video is mounted but transparent,
  // since it has to load.
  const [isLoading, setLoading] = useState(true);
  return (
    <>
      {isLoading && <span className="loader" />}
      {isLoading && <span role="status">{text("videos/loading", "Loading video...")}</span>}
      {/* biome-ignore lint/a11y/useMediaCaption: the files are the deployment's, and have no captions beside them */}
      <video
        id={PLAYER_ID}
        aria-label={text("videos/help-video", "Help video")}
        src={pageInputs(window).url(path)}
        controls
        style={{ opacity: isLoading ? 0 : 1 }}
        onLoadedData={() => setLoading(false)}
        onEnded={() => dispatch(event(":videos/ended"))}
        onError={() => dispatch(event(":videos/failed"))}
      />
    </>
  );
}

/**
 * The `key` makes a new `Player` for another url, so that its loading state starts over.
 */
export function VideoOverlay() {
  const video = useQuery(":videos/state");
  return (
    <Modal open={Boolean(video?.["open?"])} shadowEvent={event(":videos/close")} aria-labelledby={PLAYER_ID}>
      {video && (
        <div className="help-video" style={{ width: video.width }}>
          <Player key={video.url} path={video.url} />
        </div>
      )}
    </Modal>
  );
}
