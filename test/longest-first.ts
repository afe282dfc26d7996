// The files that take longest begin first, so that none of them runs on alone at the end. Vitest knows their times only from
// an earlier run, and a fresh clone has had none.
import { relative } from 'node:path';
import { BaseSequencer, type TestSpecification } from 'vitest/node';

const LONG = [
  ...['attention', 'by-hand', 'linked-cards', 'data', 'team', 'servers', 'terminals', 'history', 'agents', 'files'],
  ...['keys', 'unsaved-files', 'typing', 'portals', 'gestures', 'faults', 'messenger'].map((name) => `window/${name}`),
].map((name) => `test/${name}.test.ts`);

export class LongestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const rank = ({ moduleId }: TestSpecification): number => {
      const at = LONG.indexOf(relative(this.ctx.config.root, moduleId));
      return at < 0 ? LONG.length : at;
    };
    return (await super.sort(files)).toSorted((a, b) => rank(a) - rank(b));
  }
}
