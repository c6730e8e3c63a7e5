import { useApp, useQuery } from "@client/core/views/view";
import { FuzzyList } from "@client/ui/lists/FuzzyList";
import { Popover } from "@client/ui/overlays/Popover";
import { useAnswers } from "@client/ui/use-answers";
import type { Keyword } from "@model/data";
import { useRef, useState } from "react";
import { CardButton } from "../cards/card-parts";

type Props = {
  readonly gender: string | null | undefined;
  readonly disabled?: boolean;
  readonly onChange: (gender: string | null) => void;
};

const icons = new Map<string | null, Keyword>([
  [":male", ":phosphor/gender-male"],
  [":female", ":phosphor/gender-female"],
  [null, ":phosphor/gender-intersex"],
]);

function GenderList({ gender = null, onChange, close }: Props & { readonly close: () => void }) {
  const { text } = useApp();
  const characters = useAnswers(":paragraph-raw", useQuery(":outline/list", "characters") ?? []);
  const own = new Set(
    characters.flatMap((card) => (card?.gender && !icons.has(card.gender) ? [card.gender] : [])),
  );
  const items = [
    { value: ":male", label: text("male", "male") },
    { value: ":female", label: text("female", "female") },
    { value: null, label: text("unspecified-gender", "unspecified") },
    ...[...own].sort().map((value) => ({ value, label: value })),
  ].map((item) => (item.value === gender ? { ...item, "fuzzy/icon": ":ui/check" } : item));
  return (
    <FuzzyList
      items={items}
      field=":label"
      createNew
      createNoun={text("gender", "gender")}
      onSelect={({ value }) => onChange(value)}
      onCreate={({ label }) => onChange(label.trim() || null)}
      onDismiss={close}
    />
  );
}

/** Male, female, none, or whatever the writer types. */
export function GenderPicker(props: Props) {
  const { gender = null, disabled } = props;
  const { text } = useApp();
  const button = useRef<HTMLButtonElement>(null);
  const [isOpen, setOpen] = useState(false);
  const close = () => setOpen(false);
  return (
    <>
      <CardButton
        ref={button}
        icon={icons.get(gender) ?? <span className="f8 ph1">{gender}</span>}
        label={text("board/gender", "Gender")}
        disabled={disabled}
        aria-haspopup="listbox"
        onClick={() => setOpen(true)}
      />
      <Popover
        open={isOpen}
        anchor={button}
        anchorCorner="bottom left"
        popoverCorner="top left"
        shadowEvent={close}
        autoFlip
      >
        <GenderList {...props} close={close} />
      </Popover>
    </>
  );
}
