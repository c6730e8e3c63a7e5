// Pages, columns, space and pictures.
import { event } from "@client/core/loop/events";
import { useApp } from "@client/core/views/view";
import { UploadUrl } from "@client/ui/asset-url";
import { Icon } from "@client/ui/icons/Icon";
import { ImageUpload } from "@client/ui/inputs/ImageUpload";
import { classes } from "@client/ui/styles/colors";
import { effectiveFormat } from "@model/call-sheets/palette";
import { useContext } from "react";
import { Block } from "./parts";
import { type ElementProps, useSheet } from "./sheet-context";

export const PageRoot = ({ node, child }: ElementProps) => node.nodes.map(child);

export function SheetPage({ node, child }: ElementProps) {
  const { printedTree, isEditable } = useSheet();
  return (
    <div
      id={printedTree ? "call-sheet-print-editor" : "call-sheet-editor"}
      className={classes("call-page light-mode", printedTree && "is-printed", isEditable && "is-editable")}
    >
      <div className="sheet-stack" data-node-id={node.id}>
        {node.nodes.map(child)}
      </div>
    </div>
  );
}

export const Columns = ({ node, child }: ElementProps) => (
  <Block node={node} className="sheet-columns">
    {Object.values(node.linked).map(child)}
  </Block>
);

export function Column({ node: { id, nodes, props }, child }: ElementProps) {
  const looks = classes(
    "sheet-column",
    props.center && "is-centered",
    props.right && "is-right",
    props["border?"] && "has-guides",
    props["no-border-right?"] && "is-open-right",
  );
  return (
    <div className={looks} data-node-id={id}>
      {nodes.map(child)}
    </div>
  );
}

export const Spacer = ({ node }: ElementProps) => (
  <Block
    node={node}
    isPlain
    className="sheet-spacer"
    style={{ height: `${effectiveFormat(node).lines ?? 1}em` }}
  />
);

export function Picture({ node }: ElementProps) {
  const { text } = useApp();
  const { isEditable } = useSheet();
  const uploadUrl = useContext(UploadUrl);
  const { "image-id": imageId, "script-id": scriptId, dimensions } = node.props.custom ?? {};
  if (imageId && scriptId)
    return (
      <Block node={node} isPlain className="sheet-picture">
        <img
          alt=""
          draggable={false}
          width={dimensions?.[0]}
          height={dimensions?.[1]}
          src={uploadUrl(`/scripts/${scriptId}/${imageId}`)}
        />
      </Block>
    );
  if (!isEditable) return null;
  return (
    <Block node={node} className="sheet-picture is-empty">
      <ImageUpload
        id={`call-sheet-image-upload-${node.id}`}
        onUpload={event(":schedule.call-sheet/upload-image", { "node-id": node.id })}
      >
        <span className="button secondary-button is-small f7 ph2">
          <Icon icon=":phosphor/upload-simple" size={16} noColor />
          {text("call-sheet/upload-image", "Upload image")}
        </span>
      </ImageUpload>
    </Block>
  );
}
