// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from "vitest";
import { focusField, holdKeys, holdWords } from "./held-keys";

vi.useFakeTimers();
// What this page lacks.
document.execCommand = () => true;
afterEach(() => vi.runAllTimers());

/** Whether the browser does with it what it always does. */
function isLeftToBrowser(chord: string): boolean {
  const [key = "", control] = chord.split("+").toReversed();
  const ctrlKey = control !== undefined;
  const pressed = new KeyboardEvent("keydown", { key, ctrlKey, bubbles: true, cancelable: true });
  Object.defineProperty(pressed, "isTrusted", { value: true });
  return document.activeElement!.dispatchEvent(pressed);
}

test("a key on a button that got the keyboard as something closed presses it; one on the button that opens a field waits", () => {
  document.body.innerHTML = "<button>Add a note</button><button>Custom table</button>";
  const [opener, other] = document.querySelectorAll("button");
  opener!.focus();
  holdKeys(window)();
  expect(["a", " ", "Enter"].map(isLeftToBrowser)).toEqual([false, false, false]);
  vi.runAllTimers();

  holdKeys(window)();
  other!.focus();
  expect(["Tab", "Enter", " "].map(isLeftToBrowser)).toEqual([true, true, true]);
  // The words before it are meant for a field.
  expect(["a", " ", "Enter"].map(isLeftToBrowser)).toEqual([false, false, false]);
});

test("keys for a text that is being loaded wait with its words, and other shortcuts don't", () => {
  document.body.innerHTML = "";
  let isLoading = true;
  const written: string[] = [];
  holdWords(window, { isLoading: () => isLoading, write: ({ key }) => written.push(key) });
  // They are for what was there before.
  expect(["Control+c", "Control+z"].filter(isLeftToBrowser)).toHaveLength(2);
  const keys = ["a", "Home", "b", "End", "Control+a", "Control+x", "Control+z", "Control+b"];
  expect(keys.filter(isLeftToBrowser)).toEqual([]);
  expect(["Control+r", "Control+k", "Control+1", "F12"].filter(isLeftToBrowser)).toHaveLength(4);
  isLoading = false;
  vi.runAllTimers();
  expect(written).toEqual(["a", "Home", "b", "End", "a", "x", "z", "b"]);
});

test("words for a draft that opens don't go into a dialog over it, whose button keeps the keyboard", () => {
  document.body.innerHTML = "<dialog open><button>Export</button><input /></dialog>";
  const written = vi.spyOn(document, "execCommand").mockClear();
  const handedBack: string[] = [];
  let isLoading = true;
  const open = () =>
    holdWords(window, {
      isLoading: () => isLoading,
      write: ({ key }) => handedBack.push(key),
      isNew: true,
    });
  const button = document.querySelector("button")!;
  button.focus();
  open();
  expect(document.activeElement).toBe(button);

  button.blur();
  open();
  expect(isLeftToBrowser("L")).toBe(false);
  document.querySelector("input")!.focus();
  expect(isLeftToBrowser("x")).toBe(true);
  isLoading = false;
  vi.runAllTimers();
  expect([written.mock.calls, handedBack]).toEqual([[], ["L"]]);
});

test("words for what the service still makes wait as long as that takes, and other shortcuts only behind them", () => {
  const heard: string[] = [];
  document.body.innerHTML = "<input id='name' /><input id='text' />";
  for (const field of document.querySelectorAll("input"))
    field.addEventListener(
      "keydown",
      ({ key, isTrusted }) => isTrusted || heard.push(`${key} in ${field.id}`),
    );
  document.querySelector("input")!.focus();
  let isUnderWay = true;
  const answered = holdKeys(window, undefined, undefined, () => isUnderWay);
  vi.advanceTimersByTime(6000);
  expect(["Control+r", "a", "Control+k"].map(isLeftToBrowser)).toEqual([true, false, false]);
  vi.advanceTimersByTime(6000);
  expect(heard).toEqual([]);
  isUnderWay = false;
  answered();
  document.querySelector<HTMLElement>("#text")!.focus();
  vi.runAllTimers();
  expect(heard).toEqual(["a in text", "k in text"]);
});

test("what is cut so late that the browser refuses it is pasted behind, or stays and is no longer selected", () => {
  const heard: string[] = [];
  document.body.innerHTML = "<input />";
  for (const type of ["copy", "cut", "paste"] as const)
    document.querySelector("input")!.addEventListener(type, (event) => {
      if (type !== "paste") event.clipboardData!.setData("text/plain", "Rain");
      event.preventDefault();
      heard.push(`${type} ${event.clipboardData!.getData("text/plain")}`);
    });
  document.querySelector("input")!.addEventListener("keydown", (pressed) => {
    if (pressed.key !== "ArrowRight") return;
    pressed.preventDefault();
    heard.push(pressed.key);
  });
  for (const keys of [["Control+x", "Control+v"], ["Control+x"]]) {
    holdKeys(window)();
    keys.forEach(isLeftToBrowser);
    document.querySelector("input")!.focus();
    vi.runAllTimers();
    document.querySelector("input")!.blur();
  }
  expect(heard).toEqual(["cut Rain", "paste Rain", "copy Rain", "ArrowRight"]);
});

test("a late cut of nothing leaves the caret where it is", () => {
  const heard: string[] = [];
  document.body.innerHTML = "<input />";
  const field = document.querySelector("input")!;
  field.addEventListener("keydown", ({ key }) => heard.push(key));
  holdKeys(window)();
  ["Control+x", "a"].forEach(isLeftToBrowser);
  field.focus();
  vi.runAllTimers();
  expect(heard).toEqual(["x", "a"]);
});

test("who closes a dialog that the service hasn't answered yet waits for nothing any more", () => {
  document.body.innerHTML = "<input />";
  const field = document.querySelector("input")!;
  field.focus();
  let isUnderWay = true;
  holdKeys(window, undefined, undefined, () => isUnderWay);
  vi.advanceTimersByTime(6000);
  // This page knows no modal dialogs.
  const covered = vi.spyOn(document, "querySelector").mockReturnValue(document.body);
  const left = [isLeftToBrowser("Escape")];
  covered.mockRestore();
  field.blur();
  left.push(isLeftToBrowser("Tab"));
  isUnderWay = false;
  expect(left).toEqual([true, true]);
});

test("an undo doesn't wait for a field that closed as soon as it had the keyboard; one that is drawn anew gets its words", () => {
  const heard: string[] = [];
  document.body.addEventListener("keydown", ({ key, target }) => {
    heard.push(`${key} in ${(target as Element).id || "the page"}`);
  });
  document.body.innerHTML = "<input id='title' />";
  focusField(window, "title");
  document.body.innerHTML = "";
  expect(isLeftToBrowser("z")).toBe(false);
  vi.advanceTimersByTime(100);
  document.body.innerHTML = "<input id='title' />";
  vi.advanceTimersByTime(100);
  expect(heard.splice(0)).toEqual(["z in title"]);

  document.body.innerHTML = "<input id='title' />";
  focusField(window, "title");
  document.body.innerHTML = "";
  expect(isLeftToBrowser("z")).toBe(false);
  vi.advanceTimersByTime(500);
  expect(heard).toEqual(["z in the page"]);
});

test("a Tab that waits for a field leaves it for the next, also when a closing panel takes the keyboard once more", () => {
  const { body } = document;
  const phone = "<input id='phone' value='12' />";
  body.innerHTML = `<button>Add</button>${phone}`;
  focusField(window, "name");
  expect(isLeftToBrowser("Tab")).toBe(false);
  body.querySelector("button")!.insertAdjacentHTML("afterend", "<input id='name' />");
  vi.advanceTimersByTime(1);
  expect(document.activeElement!.id).toBe("name");
  body.querySelector("button")!.focus();
  vi.runAllTimers();
  const next = document.activeElement as HTMLInputElement;
  expect([next.id, next.selectionStart, next.selectionEnd]).toEqual(["phone", 0, 2]);

  // Where none has come, the next words must not replace those of another field.
  body.innerHTML = `<button>Add</button>${phone}`;
  body.querySelector("button")!.focus();
  focusField(window, "name");
  expect(isLeftToBrowser("Tab")).toBe(false);
  vi.runAllTimers();
  expect(document.activeElement).toBe(body.querySelector("button"));
});

test("what is typed or pasted behind a Tab that leads to a button is for that", () => {
  const written = vi.spyOn(document, "execCommand").mockClear();
  document.body.innerHTML = "<input id='name' /><button>Add</button>";
  const press = vi.fn();
  document.querySelector("button")!.addEventListener("click", press);
  holdKeys(window)();
  expect(["Tab", "x", "Control+v"].filter(isLeftToBrowser)).toEqual(["Control+v"]);
  const paste = new ClipboardEvent("paste", { clipboardData: new DataTransfer(), bubbles: true });
  paste.clipboardData!.setData("text/plain", "Rain");
  Object.defineProperty(paste, "isTrusted", { value: true });
  document.activeElement!.dispatchEvent(paste);
  expect(isLeftToBrowser("Enter")).toBe(false);
  document.querySelector("input")!.focus();
  vi.runAllTimers();
  expect([written.mock.calls, press.mock.calls.length]).toEqual([[], 1]);
});

test("a Tab for a field that is there is the browser's, which goes on from that field", () => {
  document.body.innerHTML = "<button>Add</button>";
  document.querySelector("button")!.focus();
  focusField(window, "name");
  document.body.insertAdjacentHTML("beforeend", "<input id='name' /><input id='phone' />");
  expect(isLeftToBrowser("Tab")).toBe(true);
  expect(document.activeElement!.id).toBe("name");
  document.querySelector<HTMLElement>("#phone")!.focus();
  vi.runAllTimers();
  expect(document.activeElement!.id).toBe("phone");
});
