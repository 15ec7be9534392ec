interface Named {
  readonly name: string;
}

/** The number of "Отчёты (2)" among the copies of "Отчёты". */
function copyNumber(base: string, { name }: Named): number {
  const end = name.startsWith(base) ? name.slice(base.length) : '';
  return Number(/^\s*\((\d+)\)$/.exec(end)?.[1] ?? 0);
}

/** The name as it is, or with the next free number when there is one like it: "Отчёты (3)". */
export function uniqueCopyName(name: string, items: readonly Named[]): string {
  const isKnown = items.some((item) => item.name === name || copyNumber(name, item) > 0);
  if (!isKnown) return name;
  const base = name.replace(/\s*\(\d+\)$/, '');
  return `${base} (${Math.max(...items.map((item) => copyNumber(base, item))) + 1})`;
}
