import { FormattingToolbar } from "../editing/toolbar/FormattingToolbar";
import { PageContainer } from "../page/PageContainer";
import { placeView } from "./places";

function EditorLayout() {
  return (
    <div className="relative flex vh-100">
      <PageContainer />
      <FormattingToolbar />
    </div>
  );
}

placeView("editor", EditorLayout);
