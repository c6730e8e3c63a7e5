/** What a field's text stands for: minutes since midnight, a number, or the text itself. */
export function convertInput(type: string, text: string | null | undefined): unknown {
  if (text === null || text === undefined) return undefined;
  if (type === "time") {
    const match = /^\s*(\d{1,2}):(\d{2})/.exec(text);
    return match ? Number(match[1]) * 60 + Number(match[2]) : undefined;
  }
  if (type === "number") {
    const number = Number(text.trim().replace(",", "."));
    return text.trim() === "" || Number.isNaN(number) ? undefined : number;
  }
  return text;
}
