// Tells `scripts/test.mjs` which files failed, in the file that `KEST_FAILED` names.
import { writeFileSync } from 'node:fs';
import { relative } from 'node:path';

export default class FailedFiles {
  onTestRunEnd(files, errors) {
    const failed = files.filter((file) => !file.ok()).map((file) => relative('.', file.moduleId));
    if (errors.length === 0) writeFileSync(process.env.KEST_FAILED, JSON.stringify(failed));
  }
}
