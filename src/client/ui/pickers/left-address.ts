// What stands in a field of people without naming anybody isn't among the chosen. Whoever sends to those might not
// notice, and believe that everybody gets it.
import { event, handle } from "@client/core/loop/events";
import { uiSetting } from "@client/core/state/accessors";

declare module "@client/core/loop/events" {
  interface Events {
    /** Goes on once everybody is named. Before, it shows what is wrong in the field. */
    ":contacts/when-named": { readonly then: AppEvent };
  }
}

export const peopleFieldId = "contact-select-input";
/** The text that was left in the field. */
export const leftAddress = ":contact/left-in-field";
/** The text that was refused as an address. */
export const rejectedAddress = ":contact/invalid-attempt";

handle(":contacts/when-named", ({ state }, { then }) => {
  const left = uiSetting(state, leftAddress);
  return {
    dispatch: left
      ? [
          event(":ui/set-value", { setting: rejectedAddress, value: left }),
          event(":ui.input/focus", { "element-id": peopleFieldId }),
        ]
      : [then],
  };
});
