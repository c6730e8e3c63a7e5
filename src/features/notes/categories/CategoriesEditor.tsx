import { event } from "@client/core/loop/events";
import { useMay } from "@client/core/views/use-may";
import { answerNow, useApp, useQuery } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { IconButton } from "@client/ui/buttons/IconButton";
import { EmptyState } from "@client/ui/displays/EmptyState";
import { SettingsHeading } from "@client/ui/displays/SettingRow";
import { Icon } from "@client/ui/icons/Icon";
import { CommittedInput } from "@client/ui/inputs/CommittedInput";
import { MenuButton } from "@client/ui/overlays/MenuButton";
import type { NoteCategory } from "@model/document/note-categories";
import { orderParagraphs } from "@model/document/paragraph";
import { notesPath } from "@model/notes/note-ops";
import { categoryIcon, categoryIcons } from "../note-kinds";
import { nameFieldId } from "./category-events";

function CategoryRow({ category }: { readonly category: NoteCategory }) {
  const app = useApp();
  const { dispatch, text } = app;
  const of = { "category-id": category.id };
  const flag = [":notes.category/icon-picker", category.id];
  const palette = (
    <div className="category-icons">
      {categoryIcons.map((icon) => (
        <IconButton
          key={icon}
          icon={icon}
          size={16}
          aria-label={icon.replace(/^.*\//, "")}
          active={icon === categoryIcon(category)}
          onClick={[
            event(":scripts.notes/edit-category", { ...of, changes: { icon } }),
            event(":ui/toggle-off", { flag }),
          ]}
        />
      ))}
    </div>
  );
  const remove = () => {
    const notes = orderParagraphs({ document: answerNow(app, ":document") }, notesPath);
    const count = notes.filter((note) => note["category-id"] === category.id).length;
    const name = category.name || text("untitled", "Untitled");
    const prompt = event(":ui.prompt/open", {
      message: text("sure", "Sure?"),
      info:
        count > 0 ? [name, text("notes/lose-category", "Notes that lose this category: %1", [count])] : name,
      then: event(":scripts.notes/delete-category", of),
    });
    dispatch(prompt);
  };
  return (
    <li className="category-row">
      <MenuButton
        icon={categoryIcon(category)}
        aria-label={text("notes/category-icon", "Icon")}
        popoverFlag={flag}
        anchorCorner="bottom left"
        menuCorner="top left"
        rawElement={palette}
        autoFlip
      />
      <CommittedInput
        id={nameFieldId(category.id)}
        aria-label={text("notes/category-name", "Category name")}
        value={category.name ?? ""}
        onCommit={(name) => dispatch(event(":scripts.notes/edit-category", { ...of, changes: { name } }))}
        onKeyDownCapture={({ key, currentTarget }) => {
          if (key === "Enter" && currentTarget.value.trim()) dispatch(event(":scripts.notes/new-category"));
        }}
      />
      <IconButton icon=":ui/trash" size={16} aria-label={text("delete", "Delete")} onClick={remove} />
    </li>
  );
}

/** They belong to the script, so a right to one draft isn't enough to change them. */
export function CategoriesEditor() {
  const { text } = useApp();
  const mayEdit = useMay(":scripts/update");
  const categories = useQuery(":notes/categories");
  return (
    <>
      <SettingsHeading label={text("notes/categories", "Categories")}>
        {mayEdit && (
          <SecondaryButton icon=":ui/plus" onClick={event(":scripts.notes/new-category")}>
            {text("new", "New")}
          </SecondaryButton>
        )}
      </SettingsHeading>
      {categories.length === 0 && (
        <EmptyState icon=":sidebar/note" title={text("notes/no-categories", "No categories yet.")}>
          {text("notes/categories-hint", "Notes of one category stand together in the sidebar.")}
        </EmptyState>
      )}
      <ul className="category-rows">
        {categories.map((category) =>
          mayEdit ? (
            <CategoryRow key={category.id} category={category} />
          ) : (
            <li key={category.id} className="category-row">
              <Icon icon={categoryIcon(category)} size={16} color=":muted" />
              {category.name || text("untitled", "Untitled")}
            </li>
          ),
        )}
      </ul>
    </>
  );
}
