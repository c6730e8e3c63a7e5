import type { MenuContext } from "@desktop-host/loop/loop-state";
import type { Translation } from "@desktop-host/start/translation";
import type { Keyword } from "@model/data";
import type { AppMenu, AppMenuItem } from "@model/desktop/app-menu";
import type { FlavourId } from "@model/product/build";
import type { MenuItem } from "./item";

export type MenuSettings = {
  readonly translation: Translation;
  readonly flavour: FlavourId;
  readonly isMac: boolean;
};

const allows = (wanted: readonly Keyword[] | undefined, found: Keyword | null | undefined): boolean =>
  !wanted || (found !== undefined && found !== null && wanted.includes(found));

/** Whether the item is there at all, in this flavour, on this system and for what the window shows. */
function exists(item: MenuItem, context: MenuContext, { flavour, isMac }: MenuSettings): boolean {
  const element = context["element-kind"];
  return (
    (!item.flavours || item.flavours.includes(flavour)) &&
    allows(item.topics, context.topic) &&
    !(item.isMacOnly && !isMac) &&
    !(item.isNeverMac && isMac) &&
    allows(item.elements, element) &&
    !(element && item.hiddenElements?.includes(element))
  );
}

const isDisabled = (item: MenuItem, context: MenuContext): boolean =>
  !allows(item.enabledTopics, context.topic) ||
  !allows(item.enabledElements, context["element-kind"]) ||
  Boolean(context.topic && item.disabledTopics?.includes(context.topic));

function labelOf({ label = "" }: MenuItem, { translation }: MenuSettings): string {
  return typeof label === "string" ? translation.textOrPlain(label) : translation.capitalised(label);
}

function buildItems(
  items: readonly MenuItem[],
  context: MenuContext,
  settings: MenuSettings,
  path: readonly number[],
): readonly AppMenuItem[] {
  return items.flatMap((item, index): readonly AppMenuItem[] => {
    if (!exists(item, context, settings)) return [];
    if (item.type === "separator") return [{ "separator?": true }];
    const own = [...path, index];
    const keys = (settings.isMac ? item.macAccelerator : item.otherAccelerator) ?? item.accelerator;
    const { events, role, submenu } = item;
    return [
      {
        label: labelOf(item, settings),
        ...(keys && { accelerator: keys }),
        ...(isDisabled(item, context) && { "disabled?": true }),
        ...(submenu && { items: buildItems(submenu, context, settings, own) }),
        ...(events && { events }),
        ...(!submenu && (role || !events) && { path: own }),
      },
    ];
  });
}

/** The menu of a window that shows this. */
export const buildMenu = (
  menus: readonly MenuItem[],
  context: MenuContext,
  settings: MenuSettings,
): AppMenu =>
  menus.flatMap((menu, index) =>
    exists(menu, context, settings)
      ? [
          {
            label: labelOf(menu, settings),
            items: buildItems(menu.submenu ?? [], context, settings, [index]),
            ...(menu.isForText && { "for-text?": true }),
          },
        ]
      : [],
  );

/** The written item at the places that a window has named. */
export function itemAt(menus: readonly MenuItem[], path: readonly unknown[]): MenuItem | undefined {
  let items: readonly MenuItem[] | undefined = menus;
  let item: MenuItem | undefined;
  for (const place of path) {
    item = typeof place === "number" ? items?.[place] : undefined;
    items = item?.submenu;
  }
  return item;
}
