import type { NameRule } from '../../types';

/** Asked at both ends: in the page, and again in this process. */
export function isNameAllowed(rule: NameRule, name: string): boolean {
  return rule.names.includes(name) || (rule.stems ?? []).some((stem) => name.includes(stem));
}
