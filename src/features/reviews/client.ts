// What takes room beside the text; all else is in late.ts.

import { useQuery } from "@client/core/views/view";
import { lateView } from "@client/shell/places";
import { placeSidebarTab } from "@client/shell/sidebar/panels";
import { lookup } from "@model/data";
import "./queries";

placeSidebarTab(":reviews", {
  useFace(text) {
    const scriptId = useQuery(":reviews/script-id");
    const script = lookup(useQuery(":scripts/all"), scriptId ?? "");
    const isOutsider = Boolean(useQuery(":review-or-pre?")) && !scriptId;
    return {
      label: text("sidebar/reviews-tab", "Reviews"),
      isHidden: isOutsider || script?.["access-level"] === ":draft",
    };
  },
  view: lateView("reviews/sidebar"),
});
