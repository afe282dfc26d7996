// What the person is told when the engine could not go on with the data as it was.
import { oneOf, recordOf, withDefault } from './record.ts';
import { num, str } from './validate.ts';

export interface DataLoss {
  readonly kind: 'damaged' | 'newer';
  /** Where the data lies that could not be used. */
  readonly aside: string;
  /** When the copy was made that took its place; null: there was none. */
  readonly copy: number | null;
}

const parse = recordOf({ kind: oneOf('damaged', 'newer'), aside: str, copy: withDefault(num, null) });

export const parseDataLoss = (value: unknown): DataLoss => parse(value, 'loss');
