import { event } from "@client/core/loop/events";
import { momentText } from "@client/core/views/time-text";
import { useMayChangeScript } from "@client/core/views/use-may";
import { useApp, useQuery } from "@client/core/views/view";
import { placeOverEditor } from "@client/shell/places";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { IconButton } from "@client/ui/buttons/IconButton";
import { Avatar } from "@client/ui/displays/Avatar";
import { LoadingDots } from "@client/ui/displays/Dots";
import { Icon } from "@client/ui/icons/Icon";
import { Modal } from "@client/ui/overlays/Modal";
import { getIn } from "@model/data";
import { type Distribution, type DistributionLink, recipientsOf } from "@model/production/distribution";
import { kindText } from "@model/schedule/reports";
import { useState } from "react";
import { LargeModal } from "../parts/LargeModal";
import { Attachments, type OfDistribution } from "./Attachments";
import { DistributionForm } from "./DistributionForm";
import "./distribution.css";
import { EmptyView } from "../parts/EmptyView";
import "./events";

function useDistribution(id: string): Distribution | undefined {
  const record = useQuery(":distros/info", id);
  // Safe: the service sends it whole.
  return record?.id ? (record as Distribution) : undefined;
}

function Sender({ distribution }: OfDistribution) {
  const sender = useQuery(":account-info", distribution["sender-id"]);
  return (
    <span className="production-row">
      <Avatar member={sender ?? {}} size={1.25} />
      <span className="truncate">{sender?.name}</span>
    </span>
  );
}

function ListEntry({ id, isSelected }: { readonly id: string; readonly isSelected: boolean }) {
  const { dispatch, text } = useApp();
  const distribution = useDistribution(id);
  if (!distribution) return null;
  const { info, description = "", "sent-at": sentAt } = distribution;
  const subject = info.subject?.trim();
  const title = subject || kindText(text, info.kind);
  // Scripts have no subject, and would all look the same.
  const headline = !subject && description.split("\n")[0]?.trim();
  return (
    <button
      type="button"
      className="side-row distribution-entry"
      aria-current={isSelected}
      onClick={() => dispatch(event(":production.distro/select", { "distro-id": id }))}
    >
      {sentAt ? <b className="truncate">{title}</b> : <i className="truncate">{title}</i>}
      {headline && <span className="truncate f7">{headline}</span>}
      <small>
        <Sender distribution={distribution} />
        {momentText(sentAt ?? distribution["inserted-at"])}
      </small>
    </button>
  );
}

function Downloads({ links }: { readonly links: readonly DistributionLink[] }) {
  const { text } = useApp();
  const mark = ({ id, "downloaded-at": time }: DistributionLink) => {
    const label = time
      ? text("production/downloaded-at", "Downloaded %1", [momentText(time)])
      : text("production/not-downloaded", "Not downloaded");
    return (
      <span key={id} role="img" title={label} aria-label={label}>
        <Icon
          icon={time ? ":phosphor/check-circle" : ":phosphor/circle-dashed"}
          size={16}
          color={time ? ":green-70" : ":ui-gray"}
        />
      </span>
    );
  };
  return (
    <table className="data-table">
      <thead>
        <tr>
          <th>{text("production/email", "Email")}</th>
          <th>{text("production/downloaded", "Downloaded")}</th>
        </tr>
      </thead>
      <tbody>
        {recipientsOf(links).recipients.map(([email, own]) => (
          <tr key={email}>
            <td>{email}</td>
            <td>
              <span className="download-marks">
                {own.every((link) => link["missed?"]) ? (
                  <b>{text("production/not-sent", "Not sent")}</b>
                ) : (
                  own.map(mark)
                )}
              </span>
            </td>
          </tr>
        ))}
      </tbody>
    </table>
  );
}

function Missed({ distribution, count }: OfDistribution & { readonly count: number }) {
  const { text } = useApp();
  const mayWrite = useMayChangeScript();
  const isOwn = useQuery(":current-account")?.id === distribution["sender-id"];
  const isSending = Boolean(getIn(useQuery(":mutation-status", ":production.distro/send"), [":pending?"]));
  return (
    <div className="distribution-bar" role="status">
      <span className="production-row">
        <Icon icon=":ui/warn" size={16} color=":muted" />
        {count === 1
          ? text("production/missed-one", "1 recipient hasn't got it")
          : text("production/missed", "%1 recipients haven't got it", [count])}
      </span>
      {isOwn && (
        <SecondaryButton
          small
          loading={isSending}
          disabled={!mayWrite || isSending}
          onClick={event(":production.distro/send-again", { "distro-id": distribution.id })}
        >
          {text("production/send-again", "Send again")}
        </SecondaryButton>
      )}
    </div>
  );
}

function Recipients({ distribution }: OfDistribution) {
  const { text } = useApp();
  const [showsTable, setShowsTable] = useState(false);
  const links = useQuery(":distros/links", distribution.id)?.links;
  if (!links) return <LoadingDots />;
  if (links.length === 0)
    return <p className="muted">{text("production/no-links", "No links have been sent")}</p>;
  const { recipients, opened, missed } = recipientsOf(links);
  return (
    <>
      <div className="distribution-bar">
        <span className="production-row">
          <Icon icon=":phosphor/paper-plane-right" size={16} color=":muted" />
          {recipients.length === 1
            ? text("production/one-recipient", "1 recipient")
            : text("production/recipient-count", "%1 recipients", [recipients.length])}
        </span>
        <span className="production-row">
          <Icon icon=":phosphor/check" size={16} color=":muted" />
          {text("production/opened-count", "%1 opened", [opened])}
        </span>
        <SecondaryButton
          small
          active={showsTable}
          aria-pressed={showsTable}
          onClick={() => setShowsTable(!showsTable)}
        >
          {text("details", "Details")}
        </SecondaryButton>
        <Attachments distribution={distribution} />
      </div>
      {missed > 0 && <Missed distribution={distribution} count={missed} />}
      {showsTable && <Downloads links={links} />}
    </>
  );
}

function Details({ id }: { readonly id: string }) {
  const distribution = useDistribution(id);
  if (!distribution) return null;
  const { description = "", changelog, "sent-at": sentAt } = distribution;
  if (!sentAt) return <DistributionForm distribution={distribution} />;
  const [headline, ...lines] = description.split("\n");
  const body = lines.join("\n").trim();
  return (
    <div className="distribution-pane">
      <div className="distribution-bar">
        <h3 className="distribution-title flex-g1">{headline}</h3>
        <small>{momentText(sentAt)}</small>
        <Sender distribution={distribution} />
      </div>
      {body && <p>{body}</p>}
      {changelog?.trim() && <p className="changelog">{changelog.trim()}</p>}
      <Recipients distribution={distribution} />
    </div>
  );
}

const close = event(":production.distro/close");
const TITLE_ID = "distribution-title";

function Content({ scriptId }: { readonly scriptId: string }) {
  const { text } = useApp();
  const { selected, "prepare?": isPreparing } = useQuery(":production.distro/state") ?? {};
  const {
    "distro-ids": ids,
    "remote/loading?": isLoading,
    "remote/error": hasFailed,
  } = useQuery(":distros/for-script", scriptId) ?? {};
  const mayWrite = useMayChangeScript();
  const isSchedule = useQuery(":drafts/schedule?");
  const shownId = selected ?? ids?.[0];
  const none = (
    <EmptyView
      icon={hasFailed ? ":phosphor/cloud-slash" : ":phosphor/paper-plane-right"}
      title={
        hasFailed
          ? text("production/offline", "This needs a connection. Please try again when you are online.")
          : text("production/no-distributions", "No distributions yet")
      }
    />
  );
  const tools = (
    <div className="distribution-bar ml-auto">
      {!isSchedule && (
        <SecondaryButton
          small
          icon=":ui/plus"
          loading={isPreparing}
          disabled={!mayWrite}
          onClick={event(":production.distro/prepare")}
        >
          {text("production/new-distribution", "New Distribution")}
        </SecondaryButton>
      )}
      <IconButton
        icon=":ui/reload"
        size={16}
        small
        loading={isLoading}
        tooltip={text("reload", "Reload")}
        onClick={event(":production.distro/reload")}
      />
    </div>
  );
  return (
    <LargeModal
      className="distribution-modal"
      titleId={TITLE_ID}
      title={text("production/distribution", "Distribution")}
      tools={tools}
      close={close}
    >
      <div className="modal-body">
        <div className="modal-side">
          {!ids && !hasFailed && <LoadingDots center />}
          {ids?.length === 0 && none}
          {ids?.map((id) => (
            <ListEntry key={id} id={id} isSelected={id === shownId} />
          ))}
        </div>
        <div className="modal-pane">
          {shownId ? <Details key={shownId} id={shownId} /> : (ids || hasFailed) && none}
        </div>
      </div>
    </LargeModal>
  );
}

function DistributionModal() {
  const scriptId = useQuery(":edited-script-id");
  return (
    <Modal
      open={Boolean(useQuery(":production.distro/state")?.["open?"])}
      zIndex={20000}
      aria-labelledby={TITLE_ID}
      shadowEvent={close}
    >
      {scriptId && <Content scriptId={scriptId} />}
    </Modal>
  );
}

placeOverEditor(DistributionModal);
