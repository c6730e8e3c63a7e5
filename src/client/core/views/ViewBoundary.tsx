import { Component, type ErrorInfo, type ReactNode } from "react";
import { event } from "../loop/events";
import { AppContext } from "./view";

type Props = {
  readonly children: ReactNode;
  /** Stands in for the views that can't be drawn; `retry` draws them anew. */
  readonly failed: (retry: () => void) => ReactNode;
};

/** Reports what goes wrong while the views inside are drawn. React offers this to classes only. */
export class ViewBoundary extends Component<Props, { readonly hasFailed: boolean }> {
  static override contextType = AppContext;
  declare context: React.ContextType<typeof AppContext>;
  override state = { hasFailed: false };

  static getDerivedStateFromError() {
    return { hasFailed: true };
  }

  override componentDidCatch(error: Error, info: ErrorInfo) {
    console.error("Caught view error", error, info.componentStack);
    const report = { "error-obj": error, context: "View error", "view-error-info": info.componentStack };
    this.context?.dispatch(event(":errored", { report }));
  }

  override render() {
    return this.state.hasFailed
      ? this.props.failed(() => this.setState({ hasFailed: false }))
      : this.props.children;
  }
}
