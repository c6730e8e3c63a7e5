// What takes room beside the text; all else is in late.ts.
import "./modal-place";
