// The one door for markup. The page runs under trusted types, so text that did not come through here cannot become
// elements. Give it only drawings and other constants of this program: names, paths and messages are set as text.

interface Policy {
  createHTML(constant: string): string;
}

interface PolicyFactory {
  createPolicy(name: string, rules: Policy): Policy;
}

const factory = (globalThis as { trustedTypes?: PolicyFactory }).trustedTypes;
const policy = factory?.createPolicy('kestrun', { createHTML: (constant) => constant });

/** What `innerHTML` takes for a constant text of this program. */
export function markup(constant: string): string {
  return policy ? policy.createHTML(constant) : constant;
}
