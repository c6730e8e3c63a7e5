import { event } from "@client/core/loop/events";
import { longDayText, momentText } from "@client/core/views/time-text";
import { useMayChangeScript } from "@client/core/views/use-may";
import { answerNow, useApp, useQuery } from "@client/core/views/view";
import { useOpenScript } from "@client/shell/use-open-script";
import { PrimaryButton } from "@client/ui/buttons/buttons";
import { entryKey } from "@client/ui/displays/people";
import { ContactSelect } from "@client/ui/pickers/ContactSelect";
import { useAnswers } from "@client/ui/use-answers";
import { getIn, lookup } from "@model/data";
import { typedText } from "@model/operations/making/typed-text";
import { serviceFacts } from "@model/product/service-facts";
import type { Distribution } from "@model/production/distribution";
import { calendarDateOf } from "@model/schedule/dates";
import { kindText } from "@model/schedule/reports";
import { titleOnPapers } from "../export-title";
import { Attachments, type OfDistribution } from "./Attachments";
import { type Composition, formKey, formText, type Typed } from "./events";

/** At first the script's own group, and the service's list of changes. */
function useDefaults(
  { info, description = "", changelog = "" }: Distribution,
  projectId?: string,
): Composition {
  const { text } = useApp();
  const script = useOpenScript();
  const title = titleOnPapers(useQuery(":projects/all"), script);
  const groupId = getIn(script?.info, [":distro", ":group-id"]);
  // The script may have come from another project, and the group may have been deleted.
  const [groups] = useAnswers(":contact-groups/index", projectId ? [projectId] : []);
  const isKnown = typeof groupId === "string" && groups?.["group-ids"]?.includes(groupId);
  const day = info.date ? ` ${longDayText(calendarDateOf(info.date))}` : "";
  return {
    recipients: isKnown ? [{ "group-id": groupId }] : [],
    subject: info.kind ? `${title} - ${kindText(text, info.kind)}${day}` : "",
    description,
    changelog,
  };
}

/** What is sent isn't always of today. */
function PagesFrom({ distribution }: OfDistribution) {
  const { text } = useApp();
  const { "inserted-at": time, "outdated?": isOutdated, info } = distribution;
  return (
    <p>
      {text("production/pages-from", "These pages are from %1.", [momentText(time)])}{" "}
      {isOutdated && (
        <b>
          {info.kind
            ? text(
                "production/outdated-schedule",
                "The schedule has changed since. “Distribute” in the export dialog takes its present state.",
              )
            : text(
                "production/outdated",
                "The script has changed since. “New Distribution” takes its present pages.",
              )}
        </b>
      )}
    </p>
  );
}

export function DistributionForm({ distribution }: OfDistribution) {
  const app = useApp();
  const { dispatch, text } = app;
  const { id, info } = distribution;
  const scriptProject = useOpenScript()?.["project-id"];
  const isMember = Boolean(lookup(useQuery(":projects/all"), scriptProject ?? "")?.role);
  const projectId = isMember ? (scriptProject ?? undefined) : undefined;
  const defaults = useDefaults(distribution, projectId);
  const key = formKey(distribution);
  const { "changelog-from": from = defaults.changelog, ...own } =
    useQuery(":production.distro/typed", key, id) ?? {};
  const composition = {
    ...defaults,
    ...own,
    ...(own.changelog !== undefined && { changelog: typedText(from, defaults.changelog, own.changelog) }),
  };
  const { recipients } = composition;
  const mayWrite = useMayChangeScript();
  const isSending = Boolean(getIn(useQuery(":mutation-status", ":production.distro/send"), [":pending?"]));
  const isMailLocal = serviceFacts(useQuery(":extra-data"))["local-mail?"];
  // Several pasted addresses come one by one, before the next drawing.
  const typed = () => answerNow(app, ":production.distro/typed", key, id);
  const chosen = () => typed().recipients ?? defaults.recipients;
  const change = (changes: Typed) =>
    dispatch(event(":settings/keep-unsent", { p: formText(key), v: { ...typed(), ...changes } }));
  const bound = (name: "subject" | "description" | "changelog") => ({
    className: "field",
    disabled: !mayWrite,
    value: composition[name],
    onChange: ({ target }: { readonly target: { readonly value: string } }) =>
      change({
        [name]: target.value,
        ...(name === "changelog" && { "changelog-from": defaults.changelog }),
      }),
  });
  const example = info.kind
    ? text("production/review-attached", "Please review the attached distribution.")
    : text(
        "production/description-placeholder",
        "Blue revision\n\nScene 12 now plays at night.\nScene 20 is omitted.",
      );
  const recipientsLabel = text("production/recipients", "Recipients");
  return (
    <div className="distribution-pane">
      <h3 className="distribution-title">{text("production/new-distribution", "New Distribution")}</h3>
      <PagesFrom distribution={distribution} />
      <Attachments distribution={distribution} />
      {info.kind && (
        <label>
          <span className="field-label">{text("production/email-subject", "Email Subject")}</span>
          <input id={`production-distro-email-subject-${id}`} maxLength={300} {...bound("subject")} />
        </label>
      )}
      <label>
        <span className="field-label">{text("message", "Message")}</span>
        <small>{text("production/message-hint", "Please write your message to the recipients below.")}</small>
        <textarea placeholder={example} maxLength={20_000} {...bound("description")} />
      </label>
      {info["with-changes"] && (
        <label className="distribution-changes">
          <span className="field-label">{text("changes", "Changes")}</span>
          <small>
            {text(
              "production/changelog-hint",
              "Incomplete auto-generated changelog – please cross-check with script preview",
            )}
          </small>
          <textarea {...bound("changelog")} />
        </label>
      )}
      <div>
        <span className="field-label">{recipientsLabel}</span>
        <ContactSelect
          aria-label={recipientsLabel}
          projectId={projectId}
          chosen={recipients}
          inviteLabel={(typed) => text("production/add-recipient-cta", "Add recipient %1", [typed])}
          onAdd={(entry) => change({ recipients: [...chosen(), entry] })}
          onRemove={(entry) =>
            change({
              recipients: chosen().filter((other) => entryKey(other) !== entryKey(entry)),
            })
          }
        />
      </div>
      {recipients.some((entry) => entry["group-id"]) && (
        <small>
          {text(
            "production/group-hint",
            "Adding someone to this group later won't give them access to this distribution.",
          )}
        </small>
      )}
      {isMailLocal && (
        <small>
          {text(
            "production/local-mail",
            "This installation sends no email: it shows each message in its terminal, and keeps a copy in its “mails” folder.",
          )}
        </small>
      )}
      <div>
        <PrimaryButton
          icon=":phosphor/paper-plane-right"
          loading={isSending}
          disabled={!mayWrite || isSending || recipients.length === 0}
          onClick={event(":contacts/when-named", {
            then: event(":production.distro/send", { "distro-id": id, composition }),
          })}
        >
          {text("production/send-distribution", "Send Distribution")}
        </PrimaryButton>
      </div>
    </div>
  );
}
