import { toQR } from 'toqr';

// The encoder's numbers for how much of a code may be hidden or dirty.
const ORDINARY = 0;
const HIGHEST = 2;

/** Dark modules that touch in one row. */
export type Run = { row: number; start: number; length: number };

export type QrCode = { modules: number; runs: Run[] };

/** Something in the middle covers part of the code and asks for more spares. */
export function qrCode(value: string, covered: boolean): QrCode {
  const flags = toQR(value, covered ? HIGHEST : ORDINARY);
  const modules = Math.sqrt(flags.length);
  const runs: Run[] = [];
  for (let row = 0; row < modules; row += 1) {
    let length = 0;
    for (let column = 0; column <= modules; column += 1) {
      if (column < modules && flags[row * modules + column]) length += 1;
      else if (length > 0) {
        runs.push({ row, start: column - length, length });
        length = 0;
      }
    }
  }
  return { modules, runs };
}
