import { execFileSync } from 'node:child_process';
import { assert, test, vi } from 'vitest';
import { MACHINES } from '../../test/disks.ts';
import { fromBytes } from './path-bytes.ts';

const running = (seconds: string): boolean =>
  execFileSync('ps', ['-eo', 'args'], { encoding: 'utf8' }).includes(`sleep ${seconds}`);

test.each(MACHINES)(
  'programs on %s get their arguments as they are, and end when they take too long',
  async (_, open) => {
    const { programs } = open('/tmp');
    const words = ['', ' a\n', "'", '"$HOME"', '\\n!', '*', 'Á', fromBytes(Buffer.from([0x81, 0x88, 0xff]))];
    const { stdout } = await programs.run(['printf', '%s\\0', ...words]);
    assert.deepEqual(stdout.toString('latin1'), `\0 a\n\0'\0"$HOME"\0\\n!\0*\0\xc3\x81\0\x81\x88\xff\0`);
    assert.equal((await programs.run(['sh', '-c', 'exit 7'])).code, 7);

    const left = await programs.run(['sh', '-c', 'sleep 20 & echo feito'], { timeout: 15_000 });
    assert.equal(left.stdout.toString(), 'feito\n', 'it does not wait for what runs on in the background');

    const seconds = `${1000 + Math.floor(Math.random() * 1e6)}`;
    const error = await programs.run(['sleep', seconds], { timeout: 700 }).catch((late: { code: string }) => late);
    assert.propertyVal(error, 'code', 'timeout');
    await vi.waitFor(() => assert.isFalse(running(seconds)));
  },
);
