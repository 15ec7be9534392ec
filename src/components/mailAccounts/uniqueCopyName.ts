interface Named {
  readonly name: string;
}

/** Returns 2 for "Отчёты (2)" if `base` is "Отчёты", and 0 for other names. */
function copyNumber(base: string, { name }: Named): number {
  const end = name.startsWith(base) ? name.slice(base.length) : '';
  return Number(/^\s*\((\d+)\)$/.exec(end)?.[1] ?? 0);
}

/**
 * Returns the name if neither the name nor a numbered copy of it exists. Otherwise adds the next number: "Отчёты (3)" if there
 * are "Отчёты" and "Отчёты (2)".
 */
export function uniqueCopyName(name: string, items: readonly Named[]): string {
  const isKnown = items.some((item) => item.name === name || copyNumber(name, item) > 0);
  if (!isKnown) return name;
  const base = name.replace(/\s*\(\d+\)$/, '');
  return `${base} (${Math.max(...items.map((item) => copyNumber(base, item))) + 1})`;
}
