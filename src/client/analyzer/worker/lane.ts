type Timer = ReturnType<typeof setTimeout>;

/**
 * Spaces the runs of one piece of work. The work reads the newest draft when its time comes, so requests that wait
 * are joined and none is lost.
 */
export class Lane {
  private start: Timer | undefined;
  private pause: Timer | undefined;
  private settling: Timer | undefined;
  private isWaiting = false;

  constructor(
    private readonly pauseMs: number,
    private readonly work: () => void,
  ) {}

  /** Runs after the commands that have arrived already, or at the end of the pause that follows each such run. */
  request(): void {
    if (this.pause !== undefined) this.isWaiting = true;
    else
      this.start ??= setTimeout(() => {
        this.start = undefined;
        this.runAndPause();
      });
  }

  /** For changes that nobody waits for. No pause follows, so that plain typing never holds back a new line. */
  settle(): void {
    this.settling ??= setTimeout(() => {
      this.settling = undefined;
      if (this.pause === undefined) this.run();
      else this.isWaiting = true;
    }, this.pauseMs);
  }

  run(): void {
    clearTimeout(this.settling);
    this.settling = undefined;
    this.isWaiting = false;
    this.work();
  }

  stop(): void {
    for (const timer of [this.start, this.pause, this.settling]) clearTimeout(timer);
  }

  private runAndPause(): void {
    this.pause = setTimeout(() => {
      this.pause = undefined;
      if (this.isWaiting) this.runAndPause();
    }, this.pauseMs);
    this.run();
  }
}
