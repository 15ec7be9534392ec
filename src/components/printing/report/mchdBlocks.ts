import { findKeyDescription } from './findKeyDescription';
import type { ReportedMchd } from './reportContents';

/** An element of a power of attorney, prepared for display. */
export interface MchdBlock {
  readonly title?: string;
  /** Attributes of the element, followed by its text, which has an empty label. */
  readonly rows: readonly (readonly [label: string, value: string])[];
}

type Element = readonly [name: string, rows: MchdBlock['rows']];

/** Returns the elements that have attributes or text, in document order. */
function elementsOf(name: string, element: unknown): Element[] {
  if (Array.isArray(element)) return element.flatMap((item) => elementsOf(name, item));
  if (typeof element !== 'object' || element === null) {
    const text = String(element ?? '').trim();
    return text ? [[name, [['', text]]]] : [];
  }
  const { $: attributes = {}, _: text, ...children } = element as Readonly<Record<string, unknown>>;
  const pairs = Object.entries(attributes as Readonly<Record<string, string>>).filter(
    ([key]) => !/^xmlns(:|$)/.test(key),
  );
  const [[, texts] = [name, []]] = elementsOf(name, text);
  const rows = [...pairs, ...texts];
  return [
    ...(rows.length > 0 ? [[name, rows] as const] : []),
    ...Object.entries(children).flatMap(([childName, child]) => elementsOf(childName, child)),
  ];
}

/** Returns the contents of a power of attorney, with labels from its schema if there is one. */
export function mchdBlocks({ xmlObject = {}, xsdObject }: ReportedMchd): MchdBlock[] {
  const [root] = Object.entries(xmlObject);
  if (!root) return [];
  const describe = (fullName: string) => {
    // Removes the namespace prefix, which each document chooses itself.
    const name = fullName.slice(fullName.indexOf(':') + 1);
    return xsdObject && name ? findKeyDescription(name, xsdObject) : name;
  };
  return elementsOf(...root).map(([name, rows]) => ({
    title: describe(name),
    rows: rows.map(([key, value]) => [describe(key) ?? '', value]),
  }));
}
