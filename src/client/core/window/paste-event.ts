/** One for what isn't on the clipboard. Firefox ignores what the event's constructor is given of it. */
export const clipboardEvent = (type: "copy" | "cut" | "paste", clipboardData: DataTransfer): ClipboardEvent =>
  Object.defineProperty(new ClipboardEvent(type, { bubbles: true, cancelable: true }), "clipboardData", {
    value: clipboardData,
  });

export const pasteOf = (clipboardData: DataTransfer): ClipboardEvent =>
  clipboardEvent("paste", clipboardData);
