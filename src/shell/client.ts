import "./EditorLayout";
import "./layout-metrics";
import "./layout-queries";
import "./links";
import "./mount";
import "./sign-in-hand-over";
