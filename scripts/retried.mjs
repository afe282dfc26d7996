// Tells at the end of a run which tests needed another try, in the file that `KEST_RETRIED` names.
import { appendFileSync } from 'node:fs';
import { relative } from 'node:path';

export default class Retried {
  onTestCaseResult(test) {
    const tries = test.diagnostic()?.retryCount ?? 0;
    if (tries > 0)
      appendFileSync(process.env.KEST_RETRIED, `${relative('.', test.module.moduleId)}: ${test.fullName}\n`);
  }
}
