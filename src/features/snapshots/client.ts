/*
 * Registers the sidebar tabs for drafts and changes. Each face is worked out by a hook, while the
 * view is given by name.
 */
import { useQuery } from "@client/core/views/view";
import { lateView } from "@client/shell/places";
import { placeSidebarTab } from "@client/shell/sidebar/panels";
import { lookup } from "@model/data";

placeSidebarTab(":drafts", {
  useFace(text) {
    const scripts = useQuery(":scripts/all");
    const scriptId = useQuery(":edited-script-id");
    // A script that is not found compares as false, so a missing record alone does not hide the
    // tab.
    const isDraftOnly = lookup(scripts, scriptId ?? "")?.["access-level"] === ":draft";
    const isReview = Boolean(useQuery(":review-or-pre?"));
    const isMerging = useQuery(":topic")?.[0] === ":merge";
    return { label: text("drafts", "Drafts"), isHidden: isReview || isDraftOnly, isDisabled: isMerging };
  },
  view: lateView("snapshots/drafts-sidebar"),
});

placeSidebarTab(":changes", {
  useFace: (text) => ({ label: text("changes", "Changes") }),
  view: lateView("snapshots/change-browser"),
});
