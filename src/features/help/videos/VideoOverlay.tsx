import { event } from "@client/core/loop/events";
import { pageInputs } from "@client/core/start/page-inputs";
import { useApp, useQuery } from "@client/core/views/view";
import { Modal } from "@client/ui/overlays/Modal";
import { PLAYER_ID } from "./video-events";

export function VideoOverlay() {
  const { dispatch, text } = useApp();
  const video = useQuery(":videos/state");
  const close = event(":videos/close");
  return (
    <Modal open={Boolean(video?.["open?"])} shadowEvent={close}>
      {video && (
        <div className="help-video" style={{ width: video.width }}>
          <span className="loader" />
          <span>{text("videos/loading", "Loading video...")}</span>
          {/* biome-ignore lint/a11y/useMediaCaption: the files are the deployment's, and have no captions beside them */}
          <video
            key={video.url}
            id={PLAYER_ID}
            src={pageInputs(window).url(video.url)}
            controls
            onEnded={() => dispatch(event(":videos/ended"))}
            onError={() => dispatch(event(":videos/failed"))}
          />
        </div>
      )}
    </Modal>
  );
}
