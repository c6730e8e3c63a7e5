import { isRightToLeft } from "@model/document/direction";
import type { Alignment } from "@model/document/element-kinds";
import { wrapByChars } from "@model/document/lines/wrap-lines";
import { CHAR, LINE, type Paper, type PrintedItem, type RunStyle, type Sheet } from "./sheets";

type TextOptions = RunStyle & {
  /** In characters. */
  readonly indent?: number;
  readonly align?: Alignment;
};

/** Text that is no script, written down the page with margins of an inch; a full sheet is followed by a new one. */
export class Flow {
  readonly paper: Paper;
  private readonly written: PrintedItem[][] = [[]];
  y: number;

  constructor({ width, height }: Paper) {
    this.paper = { width, height, top: 72, bottom: height - 72, left: 72, right: width - 72 };
    this.y = this.paper.top;
  }

  get sheets(): readonly Sheet[] {
    return this.written.filter((sheet) => sheet.length > 0);
  }

  /** Characters in a line. */
  get columns(): number {
    return Math.floor((this.paper.right - this.paper.left) / CHAR + 0.001);
  }

  /** Goes on to a new sheet unless so many lines fit. */
  keep(lines: number): void {
    if (this.y + lines * LINE <= this.paper.bottom) return;
    this.written.push([]);
    this.y = this.paper.top;
  }

  skip(lines: number): void {
    if (this.written.at(-1)!.length > 0) this.y += lines * LINE;
  }

  put(item: PrintedItem): void {
    this.written.at(-1)!.push(item);
  }

  text(text: string, { indent = 0, align, ...style }: TextOptions = {}): void {
    const isReversed = isRightToLeft(text);
    const x = this.paper.left + indent * CHAR;
    for (const line of wrapByChars(text, this.columns - indent)) {
      this.keep(1);
      const runs = [{ ...style, text: line.trimEnd() }];
      this.put({
        kind: "line",
        x,
        y: this.y,
        width: this.paper.right - x,
        runs,
        align,
        isRightToLeft: isReversed,
      });
      this.y += LINE;
    }
  }
}
