/** A paste of what isn't on the clipboard any more. Firefox ignores what the event's constructor is given of it. */
export const pasteOf = (clipboardData: DataTransfer): ClipboardEvent =>
  Object.defineProperty(new ClipboardEvent("paste", { bubbles: true, cancelable: true }), "clipboardData", {
    value: clipboardData,
  });
