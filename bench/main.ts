// `npm run bench`: measures, prints one table and ends with an error when a bar is missed. A name after the command runs
// only the measurements whose file is called so.
import { canvasFrames } from './canvas-frames.ts';
import { intents } from './intents.ts';
import { memory } from './memory.ts';
import { portals } from './portals.ts';
import { holds, type BenchRow } from './row.ts';
import { start } from './start.ts';
import { terminalEngine } from './terminal-engine.ts';
import { windowCanvas } from './window-canvas.ts';
import { windowTerminals } from './window-terminals.ts';

const measurements: Record<string, () => Promise<BenchRow[]>> = {
  start,
  intents,
  'canvas-frames': canvasFrames,
  'terminal-engine': terminalEngine,
  'window-terminals': windowTerminals,
  'window-canvas': windowCanvas,
  portals,
  memory,
};

const number = (value: number | undefined): string =>
  value === undefined ? '' : value >= 100 ? value.toFixed(0) : value.toPrecision(3);

function bar({ limit, most, least }: BenchRow): string {
  if (least !== undefined) return `≥ ${least} ×`;
  if (most !== undefined) return `≤ ${most} ×`;
  return limit === undefined ? '' : `≤ ${number(limit)}`;
}

function cells(row: BenchRow): string[] {
  const ratio = row.floor === undefined ? '' : `${(row.value / row.floor).toFixed(2)} ×`;
  const verdict = bar(row) === '' ? '' : holds(row) ? 'holds' : 'MISSED';
  return [row.what, `${number(row.value)} ${row.unit}`, number(row.floor), ratio, bar(row), verdict];
}

const only = process.argv[2];
const rows: BenchRow[] = [];
const failed: string[] = [];
for (const [name, measure] of Object.entries(measurements)) {
  if (only && only !== name) continue;
  console.log(`measuring ${name}…`);
  try {
    const measured = await measure();
    for (const row of measured) console.log(`  ${cells(row).filter(Boolean).join('  ')}`); // should a later one not end
    rows.push(...measured);
  } catch (error) {
    console.error(error);
    failed.push(name); // the others can still be measured
  }
}

const table = [['', 'figure', 'floor', 'ratio', 'bar', ''], ...rows.map(cells)];
const widths = table[0]!.map((_, column) => Math.max(...table.map((line) => line[column]!.length)));
for (const line of table) {
  console.log(
    line.map((cell, column) => (column === 0 ? cell.padEnd(widths[0]!) : cell.padStart(widths[column]!))).join('  '),
  );
}
const missed = rows.filter((row) => !holds(row));
if (missed.length > 0) {
  console.error(`\n${missed.length} of ${rows.length} figures miss their bar.`);
  process.exitCode = 1;
}
if (failed.length > 0) {
  console.error(`\nNot measured, for the errors above: ${failed.join(', ')}.`);
  process.exitCode = 1;
}
