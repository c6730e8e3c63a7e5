// The elements that show one text or two.

import { longDayText } from "@client/core/views/time-text";
import { useApp } from "@client/core/views/view";
import { dayOfText } from "@features/schedule/views/table-texts";
import { effectiveFormat } from "@model/call-sheets/palette";
import { calendarDateOf } from "@model/schedule/dates";
import { Block, NodeField } from "./parts";
import { type ElementProps, useSheet } from "./sheet-context";
import { callSheetTextStyle } from "./text-style";

const Line = ({ node, children }: Pick<ElementProps, "node"> & { readonly children: string | undefined }) => (
  <Block node={node} isPlain className="sheet-line" style={callSheetTextStyle(effectiveFormat(node))}>
    {children}
  </Block>
);

export const ProjectTitle = ({ node }: ElementProps) => <Line node={node}>{useSheet().projectName}</Line>;

export function ShootingDate({ node }: ElementProps) {
  const { date } = useSheet();
  return <Line node={node}>{date ? longDayText(calendarDateOf(date)) : "-"}</Line>;
}

export function DayLabel({ node }: ElementProps) {
  const { text } = useApp();
  const { data } = useSheet();
  return (
    <Line node={node}>{data ? dayOfText(text, data.info) : text("call-sheet/any-day", "Day N of M")}</Line>
  );
}

export function FreeText({ node }: ElementProps) {
  const { text } = useApp();
  return (
    <Block node={node} style={callSheetTextStyle(effectiveFormat(node))}>
      <NodeField node={node} name="text" placeholder={text("call-sheet/text", "Text")} />
    </Block>
  );
}

export function DayNotes({ node }: ElementProps) {
  const { text } = useApp();
  return (
    <Block node={node} className="sheet-notes">
      {!node.props.custom?.["hide-title?"] && (
        <NodeField
          node={node}
          name="title"
          className="is-bold"
          placeholder={text("call-sheet/notes", "Notes")}
        />
      )}
      <NodeField node={node} name="message" placeholder={text("call-sheet/attention", "ATTENTION")} />
    </Block>
  );
}

export function Callout({ node }: ElementProps) {
  const { text } = useApp();
  return (
    <Block node={node} className="sheet-callout">
      <NodeField
        node={node}
        name="title"
        className="is-bold"
        placeholder={text("call-sheet/attention", "ATTENTION")}
      />
      <NodeField node={node} name="message" placeholder={text("call-sheet/message", "Message...")} />
    </Block>
  );
}
