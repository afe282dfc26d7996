/** What was found wrong with the screens, each fault once with the looks that have it. */
export class Findings {
  private readonly found = new Map<string, Set<string>>();

  add(screen: string, look: string, faults: readonly string[]): void {
    for (const fault of faults) {
      const key = `${screen}: ${fault}`;
      this.found.set(key, (this.found.get(key) ?? new Set()).add(look));
    }
  }

  get text(): string {
    return [...this.found].map(([fault, looks]) => `${fault}  (${[...looks].join(' ')})\n`).join('');
  }
}
