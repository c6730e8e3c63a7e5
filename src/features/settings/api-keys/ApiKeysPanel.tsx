import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { PrimaryButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { useCopy } from "@client/ui/buttons/CopyLinkButton";
import { LoadingDots } from "@client/ui/displays/Dots";
import { SettingsHeading } from "@client/ui/displays/SettingRow";
import { usePending } from "@client/ui/use-pending";
import type { LoadedProject } from "@features/desk/projects/project-records";
import type { ReactNode } from "react";
import { placeSettingsTab } from "../registry";
import { useSettingsProject } from "../use-settings-project";
import { KeyTable } from "./KeyTable";
import { creatingKey } from "./key-events";
import "./api-keys.css";

function CopyBox({ value, children }: { readonly value: string; readonly children?: ReactNode }) {
  const { text } = useApp();
  const copy = useCopy();
  const copied = event(":notifications/flash", { message: text("ui/copied", "Copied to clipboard") });
  return (
    <div className="copy-box">
      <code>{value}</code>
      <SecondaryButton small onClick={() => void copy({ value, event: copied })}>
        {text("copy", "Copy")}
      </SecondaryButton>
      {children}
    </div>
  );
}

function CreatedSecret({ projectId }: { readonly projectId: string }) {
  const { text } = useApp();
  const secret = useQuery(":api-keys/created-secret", projectId);
  if (!secret) return null;
  return (
    <div className="created-secret">
      <p>{text("api-keys/only-once", "You will not be able to view this key again")}</p>
      <CopyBox value={secret}>
        <SecondaryButton small onClick={event(":api-keys/hide-created-secret", { "project-id": projectId })}>
          {text("hide", "Hide")}
        </SecondaryButton>
      </CopyBox>
    </div>
  );
}

function KeysOf({ project }: { readonly project: LoadedProject }) {
  const { text } = useApp();
  const of = { "project-id": project.id };
  const keys = useQuery(":api-keys/for-project-id", of);
  const isCreating = usePending(creatingKey(project.id));
  const isEnabled = project.info?.api?.["enabled?"];
  const create = event(":api-keys/create", of);
  return (
    <>
      <SettingsHeading label={text("api-keys/title", "API")}>
        {isEnabled && (
          <>
            <SecondaryButton
              small
              loading={keys?.["remote/loading?"]}
              onClick={event(":api-keys/refresh", of)}
            >
              {text("refresh", "Refresh")}
            </SecondaryButton>
            <PrimaryButton small icon=":ui/plus" loading={isCreating} onClick={create}>
              {text("create", "Create")}
            </PrimaryButton>
          </>
        )}
      </SettingsHeading>
      <p className="field-label mt2">{text("api-keys/project-id", "Project ID")}</p>
      <CopyBox value={`project_${project.id}`} />
      {isEnabled ? (
        <>
          <CreatedSecret projectId={project.id} />
          {keys?.ids ? (
            <KeyTable ids={keys.ids} />
          ) : (
            <div className="flex-cc pv4">
              <LoadingDots size={16} />
            </div>
          )}
        </>
      ) : (
        <div className="flex-col items-start gap2p5 mt3p5">
          <p className="f7 muted lh-control">
            {text(
              "api-keys/offer",
              "Enabling the API  will make snapshots of the scripts available through an API key",
            )}
          </p>
          <PrimaryButton loading={isCreating} onClick={create}>
            {text("api-keys/enable", "Enable API")}
          </PrimaryButton>
        </div>
      )}
    </>
  );
}

function ApiKeysPanel() {
  const project = useSettingsProject();
  return project && <KeysOf project={project} />;
}

placeSettingsTab(":project/api-keys", ApiKeysPanel);
