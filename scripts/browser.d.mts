export function findOnPath(name: string): string | undefined;
export function browserPath(): string | undefined;
export function browserFlags(): string[];
