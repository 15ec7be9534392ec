import type { NameRule } from '../../types';

/** Whether a message with this name may pass. Checked in the page, and again in the Node.js process. */
export function isNameAllowed(rule: NameRule, name: string): boolean {
  return rule.names.includes(name) || (rule.stems ?? []).some((stem) => name.includes(stem));
}
