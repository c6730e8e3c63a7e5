import { useQuery } from "@client/core/views/view";
import { type Dict, entries } from "@model/data";
import type { RichText } from "@model/document/rich-text";
import { use } from "react";
import { UploadUrl } from "../asset-url";
import { type Color, classes, themeColor } from "../styles/colors";
import { LoadingDots } from "./Dots";

/** A character, a location or whatever else has a title, a colour and pictures. */
export type AvatarElement = {
  readonly title?: RichText | null | undefined;
  readonly color?: Color | null | undefined;
  readonly "image-id"?: string | null | undefined;
  readonly images?: Dict<string, unknown> | null | undefined;
  readonly "uploading-image?"?: boolean | null | undefined;
};

type Props = {
  readonly element: AvatarElement;
  /** Whose pictures these are, when not the open script's: the bible's, say. */
  readonly scriptId?: string | null | undefined;
  readonly noTooltip?: boolean;
  readonly ring?: boolean;
};

const firstLetter = (text: string): string =>
  new Intl.Segmenter().segment(text.trim()).containing(0)?.segment ?? "";

/** Its first picture, else its first letter, in a circle that fills the parent. */
export function ElementAvatar({ element, scriptId: given, noTooltip, ring }: Props) {
  const editedId = useQuery(":edited-script-id");
  const uploadUrl = use(UploadUrl);
  const scriptId = given ?? editedId;
  const name = element.title?.t ?? "";
  const color = themeColor(element.color ?? "gray");
  const imageId = element["image-id"] ?? [...entries(element.images)].find(([, entry]) => entry)?.[0];
  const isUploading = element["uploading-image?"];
  const title = noTooltip ? undefined : name;
  if (imageId && scriptId && !isUploading) {
    return (
      <img
        className={classes(`element-avatar bg-${color}-20`, ring && `ba bw1 b--${color}-20`)}
        src={uploadUrl(`/scripts/${scriptId}/${imageId}`)}
        alt={name}
        title={title}
        draggable={false}
      />
    );
  }
  return (
    <span role="img" className={`element-avatar ba b--page bg-${color}-70`} aria-label={name} title={title}>
      {isUploading ? <LoadingDots color={`:${color}-20`} /> : firstLetter(name)}
    </span>
  );
}
