// With every letter React writes a field's default value anew, and the browser then undoes letter by letter.
const described =
  typeof HTMLTextAreaElement === "undefined"
    ? undefined
    : Object.getOwnPropertyDescriptor(HTMLTextAreaElement.prototype, "defaultValue");

if (described)
  Object.defineProperty(HTMLTextAreaElement.prototype, "defaultValue", {
    ...described,
    set(this: HTMLTextAreaElement, value: string) {
      if (this !== document.activeElement) described.set?.call(this, value);
    },
  });
