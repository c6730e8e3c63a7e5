/*
 * Mounts the pointer and the step card together, as one component.
 */
import { CursorGuide } from "./CursorGuide";
import { StepCard } from "./StepCard";

export const Tour = () => (
  <>
    <CursorGuide />
    <StepCard />
  </>
);
