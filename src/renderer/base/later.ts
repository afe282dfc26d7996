import { report } from '../../shared/report.ts';

/** Something that loads after the window's start. Whoever needs it says what to do with it, and need not wait. */
export class Later<T> {
  /** Null until it has loaded. */
  now: T | null = null;
  private readonly bring: () => Promise<T>;
  private loading: Promise<T> | null = null;

  constructor(bring: () => Promise<T>) {
    this.bring = bring;
  }

  load(): Promise<T> {
    this.loading ??= this.bring().then(
      (loaded) => (this.now = loaded),
      (error: unknown) => {
        this.loading = null; // the next one who needs it tries again
        throw error;
      },
    );
    return this.loading;
  }

  /** Runs at once when it is here, else as soon as it has loaded. */
  use(run: (loaded: T) => void): void {
    if (this.now) run(this.now);
    else void this.load().then(run).catch(report);
  }
}
