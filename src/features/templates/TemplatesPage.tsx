import { event } from "@client/core/loop/events";
import { pageInputs } from "@client/core/start/page-inputs";
import { useApp, useQuery } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { useCopy } from "@client/ui/buttons/CopyLinkButton";
import { IconButton } from "@client/ui/buttons/IconButton";
import { LoadingDots } from "@client/ui/displays/Dots";
import { EmptyState } from "@client/ui/displays/EmptyState";
import { Icon } from "@client/ui/icons/Icon";
import { CommittedInput } from "@client/ui/inputs/CommittedInput";
import { Tooltip } from "@client/ui/overlays/Tooltip";
import { allTemplates, formatOf, hasPlaceholders, type Template } from "@model/templates/template";

type Props = { readonly template: Template };

function Markers({ template }: Props) {
  const { text } = useApp();
  const structure = template.info?.structure;
  const markers = [
    [template.kind === "outline", ":sidebar/outline", text("outline", "Outline")],
    [structure?.["main-order"]?.length, ":phosphor/file-text", text("script", "Script")],
    [structure?.notes?.length, ":sidebar/note", text("notes", "Notes")],
    [formatOf(template), ":phosphor/text-t", text("format", "Format")],
    [
      hasPlaceholders(template),
      ":things/curly",
      text("templates/custom-data", "This template supports custom data"),
    ],
  ] as const;
  return markers.map(
    ([holds, icon, label]) =>
      Boolean(holds) && (
        <Tooltip key={label} label={label} placement=":bottom">
          <span role="img" aria-label={label} className="flex">
            <Icon icon={icon} size={16} color=":strong-muted" />
          </span>
        </Tooltip>
      ),
  );
}

function NameField({ template: { id, description, "share-id": shareId } }: Props) {
  const { dispatch, text } = useApp();
  return (
    <CommittedInput
      className="template-name"
      aria-label={text("templates/name", "Template name")}
      maxLength={200}
      readOnly={!shareId}
      value={description}
      onCommit={(typed) => dispatch(event(":template/rename", { "template-id": id, description: typed }))}
    />
  );
}

function TemplateRow({ template }: Props) {
  const { text } = useApp();
  const copy = useCopy();
  const shareId = template["share-id"];
  const archive = event(":ui.prompt/open", {
    message: text("templates/sure-short", "Sure?"),
    info: text(
      "templates/archive-info",
      `"%1" stays in this list as long as a class or a project uses it. It can't be brought back.`,
      [template.description],
    ),
    then: event(":templates/archive", { "template-id": template.id }),
  });
  const share = () =>
    copy({
      value: pageInputs(window).url(`/template/${shareId}`),
      event: event(":desk/template-url-copied"),
    });
  return (
    <li className="template-row">
      <NameField template={template} />
      <Markers template={template} />
      {shareId && (
        <>
          <IconButton
            icon=":snapshots/archive"
            size={16}
            small
            tooltip={text("archive", "Archive")}
            onClick={archive}
          />
          <SecondaryButton small icon=":ui/link" onClick={share}>
            {text("share", "Share")}
          </SecondaryButton>
        </>
      )}
    </li>
  );
}

export function TemplatesPage() {
  const { text } = useApp();
  const lists = useQuery(":templates");
  if (allTemplates(lists).length === 0) {
    if (lists?.["remote/loading?"]) return <LoadingDots />;
    return (
      <EmptyState icon=":settings/templates" title={text("templates/none", "No templates")}>
        {text("templates/how", 'Open a script and choose "Create Template..." in its menu.')}
      </EmptyState>
    );
  }
  const sections = [
    [lists?.outline, text("templates/of-scripts", "Script templates")],
    [lists?.notes, text("templates/of-notes", "Notes templates")],
    [lists?.format, text("templates/of-formats", "Format templates")],
  ] as const;
  return sections.map(
    ([templates = [], title]) =>
      templates.length > 0 && (
        <section key={title} className="template-section">
          <h3>{title}</h3>
          <ul>
            {templates.map((template) => (
              <TemplateRow key={template.id} template={template} />
            ))}
          </ul>
        </section>
      ),
  );
}
