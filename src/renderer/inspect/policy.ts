export interface PolicyViolation {
  directive: string;
  blocked: string;
}

export const violations: PolicyViolation[] = [];

/** Keeps what the page's content policy refused: each case is a fault of ours. */
export function watchPolicy(): void {
  addEventListener('securitypolicyviolation', ({ violatedDirective: directive, blockedURI: blocked }) => {
    violations.push({ directive, blocked });
    console.warn('violação de CSP:', directive, blocked);
  });
}
