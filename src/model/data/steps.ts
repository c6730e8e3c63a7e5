/** Works off steps between which other work could go on, without a pause, and gives what comes out. */
export function finishAtOnce<Result>(steps: Generator<undefined, Result>): Result {
  for (;;) {
    const step = steps.next();
    if (step.done) return step.value;
  }
}
