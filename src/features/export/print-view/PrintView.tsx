import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { placeOverEditor } from "@client/shell/places";
import { classes } from "@client/ui/styles/colors";
import { useEffect, useLayoutEffect } from "react";
import { createPortal } from "react-dom";
import { type OpenPrint, printViewOf } from "./print-views";
import { PRINT_VIEW_ID, watchPrintView } from "./readiness";
import "./print-view.css";

function OpenPrintView({ print }: { readonly print: OpenPrint }) {
  const { dispatch } = useApp();
  const { id, kind, data, title, "landscape?": isLandscape } = print;
  useEffect(() => {
    const close = () => dispatch(event(":print-view/close", { id }));
    window.addEventListener("afterprint", close);
    const stopWatching = watchPrintView(dispatch, id);
    return () => {
      window.removeEventListener("afterprint", close);
      stopWatching();
    };
  }, [dispatch, id]);
  // The printer's dialog offers it as the name of a file.
  useLayoutEffect(() => {
    const { title: usual } = document;
    document.title = title;
    return () => void Object.assign(document, { title: usual });
  }, [title]);
  const View = printViewOf(kind);
  return createPortal(
    <div id={PRINT_VIEW_ID} inert className={classes("light-mode", isLandscape && "is-landscape")}>
      {isLandscape && <style>{"@page { size: landscape }"}</style>}
      {View && <View data={data} title={title} />}
    </div>,
    document.body,
  );
}

function PrintView() {
  const print = useQuery(":print-view");
  return print ? <OpenPrintView key={print.id} print={print} /> : null;
}

placeOverEditor(PrintView);
