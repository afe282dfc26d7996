const HIDDEN_WINDOW_MS = 80;

/**
 * Runs once the next frame is on screen, so that what changed before shows first. A hidden window draws no frames: there
 * it runs after a short wait.
 */
export function afterPaint(run: () => void): void {
  let done = false;
  const once = () => {
    if (done) return;
    done = true;
    clearTimeout(fallback);
    run();
  };
  const fallback = setTimeout(once, HIDDEN_WINDOW_MS);
  requestAnimationFrame(() => setTimeout(once, 0));
}
