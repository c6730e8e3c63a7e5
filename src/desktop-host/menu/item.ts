import type { TopicContext } from "@desktop-host/loop/topics";
import type { WindowEvent } from "@desktop-host/loop/window-events";
import type { TextPair } from "@desktop-host/start/translation";
import type { Keyword } from "@model/data";
import type { MenuRole } from "@model/desktop/app-menu";
import type { FlavourId } from "@model/product/build";

/** One entry of a menu as it is written down; `build-menu.ts` makes of it what a window shows. */
export type MenuItem = {
  /** With a text key it is translated, with a capital at its start only. */
  readonly label?: TextPair | string;
  readonly role?: MenuRole;
  readonly type?: "separator";
  readonly accelerator?: string;
  readonly macAccelerator?: string;
  /** On every other system. */
  readonly otherAccelerator?: string;
  readonly submenu?: readonly MenuItem[];
  readonly events?: readonly WindowEvent[];
  readonly onClick?: (context: TopicContext) => void;
  readonly flavours?: readonly FlavourId[];
  /** The item exists only while the window shows one of these. */
  readonly topics?: readonly Keyword[];
  readonly enabledTopics?: readonly Keyword[];
  readonly disabledTopics?: readonly Keyword[];
  /** The same for the paragraph that has the caret. */
  readonly elements?: readonly Keyword[];
  readonly hiddenElements?: readonly Keyword[];
  readonly enabledElements?: readonly Keyword[];
  readonly isMacOnly?: boolean;
  readonly isNeverMac?: boolean;
  /** Of a top menu: a right click on text opens it, too. */
  readonly isForText?: boolean;
};
