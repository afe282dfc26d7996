const LINE = /^[A-Za-z_][A-Za-z0-9_]*=/;

export interface Environment {
  valid: string[];
  invalid: string[];
}

/** One NAME=value on each line; what follows the sign is free. */
export function parseEnvironment(text: string): Environment {
  const lines = text.split('\n').flatMap((line) => line.trim() || []);
  return { valid: lines.filter((line) => LINE.test(line)), invalid: lines.filter((line) => !LINE.test(line)) };
}
