import { execFile } from 'node:child_process';

export interface RunResult {
  code: number;
  stdout: string;
  stderr: string;
}

export type Run = (program: string, args: readonly string[]) => Promise<RunResult>;

/** What a shell answers for a program that it does not find. */
const NOT_RUN = 127;

/** A failure is an answer too. */
export function runner(limit: number): Run {
  return (program, args) =>
    new Promise((resolve) => {
      execFile(program, args, { timeout: limit, windowsHide: true }, (error, stdout, stderr) => {
        if (!error) return resolve({ code: 0, stdout, stderr });
        const code = typeof error.code === 'number' ? error.code : NOT_RUN;
        resolve({ code, stdout, stderr: stderr || (stdout ? '' : error.message) });
      });
    });
}
