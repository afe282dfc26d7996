// The one door for markup. The page runs under trusted types, so text that did not come through here cannot become
// elements. Give it only drawings and other constants of this program: names, paths and messages are set as text.

interface Policy {
  createHTML(constant: string): string;
  createScriptURL(constant: string): string;
}

interface PolicyFactory {
  createPolicy(name: string, rules: Policy): Policy;
}

const factory = (globalThis as { trustedTypes?: PolicyFactory }).trustedTypes;
const same = (constant: string): string => constant;
const policy = factory?.createPolicy('kestrun', { createHTML: same, createScriptURL: same });

/** What `innerHTML` takes for a constant text of this program. */
export function markup(constant: string): string {
  return policy ? policy.createHTML(constant) : constant;
}

/** What a worker takes for the constant address of a script of this program. */
export function scriptAddress(constant: string): string {
  return policy ? policy.createScriptURL(constant) : constant;
}
