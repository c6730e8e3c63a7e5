/** The least PDF that a reader takes. Each page is a list of lines that fill it; an empty one parts two paragraphs. */
export function pdfOf(pages: readonly (readonly string[])[], info = ""): Buffer {
  const kids = pages.map((_, index) => `${4 + 2 * index} 0 R`).join(" ");
  const font = "<< /Font << /F1 << /Type /Font /Subtype /Type1 /BaseFont /Helvetica >> >> >>";
  const objects = [
    "<< /Type /Catalog /Pages 2 0 R >>",
    `<< /Type /Pages /Count ${pages.length} /Kids [${kids}] >>`,
    `<< ${info} >>`,
    ...pages.flatMap((lines, index) => {
      const text = `BT /F1 12 Tf 14 TL 72 720 Td ${lines.map((line) => `(${line}) Tj T*`).join(" ")} ET`;
      return [
        `<< /Type /Page /Parent 2 0 R /MediaBox [0 0 420 792] /Resources ${font} /Contents ${5 + 2 * index} 0 R >>`,
        `<< /Length ${text.length} >>\nstream\n${text}\nendstream`,
      ];
    }),
  ];
  const body = objects.map((object, index) => `${index + 1} 0 obj\n${object}\nendobj\n`).join("");
  return Buffer.from(`%PDF-1.4\n${body}trailer\n<< /Root 1 0 R /Info 3 0 R >>\n%%EOF\n`, "latin1");
}

export const riverPdf = pdfOf(
  [
    [
      "Rivers move slowly. The channel was not abandoned",
      "in any one flood. It carried less each winter.",
      "",
      "Then it carried sheep.",
    ],
    ["The survey of 1788 was right about its own day."],
  ],
  "/Title (Channel Change) /Author (Ada Harrow) /Subject (River Studies, 12 (2020) 44-61) /CreationDate (D:20260304)",
);
