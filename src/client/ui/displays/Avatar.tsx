/*
 * Draws a person's picture or, where there is none or it failed to load, their initials on a
 * colour. `Avatar` decides where the colour comes from: fixed for the assistant, given with the
 * member, or looked up by the account's id in `CollaboratorFace`. That lookup is a component of
 * its own so that its query runs just for members who need it. All three ways end in `Face`, which
 * does the drawing.
 */
import { useQuery } from "@client/core/views/view";
import { assistantAccountId } from "@model/product/assistant";
import { colorOfWriter } from "@model/sharing/writer-colors";
import { type CSSProperties, use, useState } from "react";
import { UploadUrl } from "../asset-url";
import { type Color, classes, themeColor } from "../styles/colors";

/** Somebody who has a face. Without a colour, the one that the account has in the open draft is taken. */
export type Member = {
  readonly id?: string | undefined;
  readonly name?: string | null | undefined;
  readonly color?: Color | null | undefined;
  readonly "image-id"?: string | null | undefined;
};

export type AvatarOptions = {
  /** In rem, in steps of a quarter. */
  readonly size?: number | undefined;
  /**
   * Takes effect with a picture, where it replaces the classes for `size`; initials keep to
   * `size`.
   */
  readonly pxSize?: number | undefined;
  /** The colour is one of the palette, not one of the writers' colours. */
  readonly plainColor?: boolean | undefined;
  /**
   * A border in the person's colour around a picture, with a second one in the page's colour
   * inside it; initials get the page's colour. It outranks `borderColorClass`.
   */
  readonly ring?: boolean | undefined;
  readonly borderColorClass?: string | undefined;
  readonly tintedText?: boolean | undefined;
  readonly fontSize?: string | undefined;
  readonly online?: boolean | undefined;
  /** Somebody who isn't online is drawn pale. */
  readonly onlineIndicator?: boolean | undefined;
  readonly zIndex?: number | undefined;
  /**
   * A number is in px, a string is taken as CSS.
   */
  readonly translateX?: number | string | undefined;
  readonly className?: string | undefined;
  /**
   * Applied to initials, not to a picture, and can override the two styles set before it.
   */
  readonly style?: CSSProperties | undefined;
};

type AvatarProps = AvatarOptions & { readonly member: Member };

/** The first letters of the first and the last word. */
function initialsOf(name: string | null | undefined): string {
  // What follows an @ is cut off, and dots, underscores and spaces part the words: `red.big_fox`
  // gives red, big and fox, and so "RF". A single word gives one letter, no name an empty text.
  const words = (name ?? "").split("@")[0]!.match(/[\p{L}\p{N}][^\s._]*/gu) ?? [];
  const ends = words.length > 1 ? [words[0], words.at(-1)] : words;
  // Spreading the word takes its first character whole, even one that fills two units of a string.
  return ends.map((word) => [...(word ?? "")][0]?.toUpperCase()).join("");
}

export const sizeClasses = (size = 2): string => {
  // 2.25 becomes `h2p25 w2p25`, as a class name can't hold a bare dot.
  const step = String(size).replace(".", "p");
  return `h${step} w${step}`;
};

/** A picture, or initials on the person's colour. */
export function Avatar({ member, ...options }: AvatarProps) {
  if (member.id === assistantAccountId) return <Face {...options} member={member} color="purple" />;
  if (member.id && !member.color) return <CollaboratorFace {...options} member={member} id={member.id} />;
  // Reached without an id or with a colour; blue stands in for a missing one.
  return <Face {...options} member={member} color={themeColor(member.color ?? "blue")} />;
}

function CollaboratorFace({ id, ...props }: AvatarProps & { readonly id: string }) {
  const color = useQuery(":collab/account", id)?.info?.color;
  // The colour made from the id fills in while the account is unknown or has none.
  return <Face {...props} color={themeColor(color ?? colorOfWriter(id))} />;
}

function Face({ member, color, ...options }: AvatarProps & { readonly color: string }) {
  const { borderColorClass, online, pxSize, ring, size = 2, translateX = 0 } = options;
  // The address that failed, not a mere flag: when the member gets another picture, its address
  // differs and it is tried.
  const [failedPicture, setFailedPicture] = useState<string>();
  // `use` may stand behind a condition, which React forbids for other hooks.
  const address = member["image-id"] && use(UploadUrl)(`/profiles/${member.id}/${member["image-id"]}`);
  // Offline the picture may not come, and initials say more than an empty circle.
  const picture = address === failedPicture ? undefined : address;
  const isAway = !online && options.onlineIndicator;
  const border = ring ? (picture ? `b--collab-${color}` : "b--page") : borderColorClass;
  const shift = typeof translateX === "number" ? `${translateX}px` : translateX;
  return (
    <span
      role="img"
      aria-label={member.name ?? ""}
      aria-hidden={member.name ? undefined : true}
      title={member.name ?? undefined}
      className={classes(
        "avatar",
        options.className,
        options.plainColor ? `bg-${color}` : `bg-collab-${color}`,
        options.tintedText ? `${color}-70` : !isAway && "white",
        options.fontSize ?? (size < 2 || border ? "f9" : "f8"),
        border && `ba bw1 ${border}`,
        !(picture && pxSize) && sizeClasses(size),
        online ? "is-online" : isAway && "is-away",
      )}
      style={{
        zIndex: options.zIndex ?? "inherit",
        transform: `translateX(${shift})`,
        ...(picture ? { width: pxSize, height: pxSize } : options.style),
      }}
    >
      {picture ? (
        <img
          src={picture}
          alt=""
          draggable={false}
          className={classes(ring && "ba b--page")}
          onError={() => setFailedPicture(picture)}
        />
      ) : (
        initialsOf(member.name)
      )}
    </span>
  );
}
