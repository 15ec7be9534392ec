const isRecord = (value: unknown): value is Readonly<Record<string, unknown>> =>
  typeof value === 'object' && value !== null;

/** Returns the text of an element. If the element has attributes too, its text is under "_". */
const textOf = (element: unknown): string | undefined => {
  const text = isRecord(element) ? element._ : element;
  return typeof text === 'string' && text ? text : undefined;
};

/**
 * Returns the description of an element or attribute from a schema, which may declare the same name several times. The last
 * declaration on the current level counts. Nested declarations count only if this level has none.
 */
export function findKeyDescription(key: string, schema: object): string | undefined {
  let found: string | undefined;
  for (const child of Object.values(schema) as unknown[]) {
    if (!isRecord(child)) continue;
    const { $: attributes, 'xs:annotation': annotations } = child;
    if (isRecord(attributes) && attributes.name === key) {
      const [annotation] = Array.isArray(annotations) ? (annotations as unknown[]) : [];
      const texts = isRecord(annotation) ? annotation['xs:documentation'] : undefined;
      found = (Array.isArray(texts) ? textOf(texts[0]) : undefined) ?? found;
    } else {
      found ??= findKeyDescription(key, child);
    }
  }
  return found;
}
