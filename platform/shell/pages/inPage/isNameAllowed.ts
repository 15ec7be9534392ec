import type { NameRule } from '../../types';

/** Checked both in the page and in this process. */
export function isNameAllowed(rule: NameRule, name: string): boolean {
  return rule.names.includes(name) || (rule.stems ?? []).some((stem) => name.includes(stem));
}
