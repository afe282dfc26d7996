import { attempt } from '../../shared/report.ts';

// Layout is read once a frame: whoever needs a laid-out size hands over a reading and a writing. On the next animation
// frame all readings run first and all writings after them, so the page is laid out once however many ask.

interface Job {
  read(): void;
  write(): void;
}

let jobs: Job[] = [];

function run(): void {
  const now = jobs;
  jobs = [];
  for (const job of now) attempt(() => job.read());
  for (const job of now) attempt(() => job.write());
}

export function readThenWrite<T>(read: () => T, write: (value: T) => void): void {
  if (jobs.length === 0) requestAnimationFrame(run);
  let answer: { value: T } | undefined;
  jobs.push({
    read: () => {
      answer = { value: read() };
    },
    write: () => {
      if (answer) write(answer.value);
    },
  });
}
