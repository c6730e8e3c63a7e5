import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { ColorPicker } from "@client/ui/pickers/ColorPicker";
import { Select } from "@client/ui/pickers/Select";
import { classes, themeColor } from "@client/ui/styles/colors";
import type { ReactNode } from "react";
import type { ReportedCharacter } from "./state";

type OfCharacter = { readonly character: ReportedCharacter };

export const genderOf = ({ gender }: ReportedCharacter): string =>
  gender ? String(gender).replace(/^:/, "") : "unspecified";

function GenderSelect({ character, genders }: OfCharacter & { readonly genders: readonly string[] }) {
  const { dispatch, text } = useApp();
  const stored = (gender: string) =>
    gender === "unspecified" ? null : gender === "female" || gender === "male" ? `:${gender}` : gender;
  return (
    <Select
      noFrame
      align=":right"
      triggerClass={character.id ? undefined : "on-hover"}
      aria-label={text("reports/gender-of", "Gender of %1", [character.name.toUpperCase()])}
      disabled={!useQuery(":write-access?")}
      entries={genders.map((gender) => ({
        key: gender,
        value: gender,
        label: text(`gender/${gender}`, gender),
      }))}
      activeValue={genderOf(character)}
      onSelect={({ value }) =>
        dispatch(
          event(":outline.characters/set-gender-from-modal", {
            "paragraph-id": character.id,
            name: character.name,
            gender: stored(String(value)),
          }),
        )
      }
    />
  );
}

type Props = OfCharacter & {
  /** The series knows the character only from a script. */
  readonly isForeign?: boolean;
  /** With them the gender can be chosen. */
  readonly genders?: readonly string[];
  /** In place of the name. */
  readonly children?: ReactNode;
};

export function CharacterRow({ character, isForeign, genders, children }: Props) {
  const { dispatch, text } = useApp();
  const { id, name, color } = character;
  const mayWrite = useQuery(":write-access?");
  return (
    <li className={classes("character-row", isForeign && "is-foreign")}>
      {children ?? (
        <span className="character-name truncate">
          {name}
          {isForeign && <small>{text("reports/from-script", " (script)")}</small>}
        </span>
      )}
      {genders && !isForeign && <GenderSelect character={character} genders={genders} />}
      {(color || !isForeign) && (
        <ColorPicker
          horizontal
          color={color && themeColor(color)}
          disabled={isForeign || !mayWrite}
          onChange={(picked) =>
            dispatch(event(":outline.characters/set-color", { "paragraph-id": id, name, color: picked }))
          }
        />
      )}
    </li>
  );
}
