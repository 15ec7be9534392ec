import { findKeyDescription } from './findKeyDescription';
import type { ReportedMchd } from './reportContents';

/** An element of a power of attorney, as people read it. */
export interface MchdBlock {
  readonly title?: string;
  /** Its attributes, or the text of an element that has nothing else. */
  readonly rows: readonly (readonly [label: string, value: string])[];
}

type Element = readonly [name: string, rows: MchdBlock['rows']];

/** The elements that say something, outer ones first and in the order of the document. */
function elementsOf(name: string, element: unknown): Element[] {
  if (Array.isArray(element)) return element.flatMap((item) => elementsOf(name, item));
  if (typeof element !== 'object' || element === null) {
    const text = String(element ?? '').trim();
    return text ? [[name, [['', text]]]] : [];
  }
  const { $: attributes = {}, _: text, ...children } = element as Readonly<Record<string, unknown>>;
  const pairs = Object.entries(attributes as Readonly<Record<string, string>>);
  return [
    ...(pairs.length > 0 ? [[name, pairs] as const] : elementsOf(name, text)),
    ...Object.entries(children).flatMap(([childName, child]) => elementsOf(childName, child)),
  ];
}

/** What a power of attorney says, in the words of its schema where there is one. */
export function mchdBlocks({ xmlObject = {}, xsdObject }: ReportedMchd): MchdBlock[] {
  const [root] = Object.entries(xmlObject);
  if (!root) return [];
  const describe = (name: string) => (xsdObject && name ? findKeyDescription(name, xsdObject) : name);
  return elementsOf(...root).map(([name, rows]) => ({
    title: describe(name),
    rows: rows.map(([key, value]) => [describe(key) ?? '', value]),
  }));
}
