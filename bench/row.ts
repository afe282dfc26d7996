/** One line of the table that `npm run bench` prints. */
export interface BenchRow {
  what: string;
  value: number;
  unit: string;
  /** The value must not pass it. */
  limit?: number;
  /** What the machine itself needs or gives for the same, measured in the same run. */
  floor?: number;
  /** How the value may stand to the floor: at most (`most`) or at least (`least`) so many times as much. */
  most?: number;
  least?: number;
}

export function holds({ value, limit, floor, most, least }: BenchRow): boolean {
  if (limit !== undefined && !(value <= limit)) return false;
  if (floor === undefined) return true;
  const ratio = value / floor;
  return !(most !== undefined && !(ratio <= most)) && !(least !== undefined && !(ratio >= least));
}
