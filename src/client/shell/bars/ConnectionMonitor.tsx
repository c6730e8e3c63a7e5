import { event } from "@client/core/loop/events";
import { useQuery } from "@client/core/views/view";
import { IconButton } from "@client/ui/buttons/IconButton";
import type { ReactNode } from "react";

export const monitorFlag = ":connection-monitor/open?";

function Moment({ time }: { readonly time: Date | null | undefined }) {
  const date = time && new Date(time);
  return (
    <>
      <div title={date?.toLocaleString()}>{date?.toLocaleTimeString() ?? "—"}</div>
      <div className="strong-muted">
        {date ? `${Math.max(0, Date.now() - date.getTime())} ms ago` : "\u00a0"}
      </div>
    </>
  );
}

const Row = ({ name, children }: { readonly name: string; readonly children: ReactNode }) => (
  <tr>
    <th scope="row">{name}</th>
    <td>{children}</td>
  </tr>
);

/** The state of the connection and of the outbox, for whoever helps a writer with a sync problem. */
export function ConnectionMonitor() {
  const isConnected = useQuery(":connected?");
  const outbox = useQuery(":outbox");
  const status = useQuery(":outbox-status");
  const isInFlight = Boolean(status?.["in-flight"]);
  return (
    <section aria-label="Connection monitor" className="connection-monitor">
      <header className="flex-bc gap3">
        <h2 className="f7 semibold">Connection monitor</h2>
        <IconButton
          icon=":ui/close"
          size={16}
          small
          aria-label="Close connection monitor"
          onClick={event(":ui/toggle-off", { flag: monitorFlag })}
        />
      </header>
      <table>
        <tbody>
          <Row name="connection">{isConnected ? "Connected" : "Disconnected"}</Row>
          <Row name="in-flight">{String(isInFlight)}</Row>
          <Row name="inflight-ops">{outbox?.["in-flight"]?.opss.flat().length ?? 0}</Row>
          <Row name="buffered-ops">{outbox?.buffer?.flat().length ?? 0}</Row>
          <Row name="last-ack-at">
            <Moment time={outbox?.["acked-at"]} />
          </Row>
          <Row name="in-flight-since">
            <Moment time={isInFlight ? status?.["in-flight-since"] : null} />
          </Row>
        </tbody>
      </table>
    </section>
  );
}
