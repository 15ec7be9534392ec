const isRecord = (value: unknown): value is Readonly<Record<string, unknown>> =>
  typeof value === 'object' && value !== null;

/** Text of an element that may have attributes beside it. */
const textOf = (element: unknown): string | undefined => {
  const text = isRecord(element) ? element._ : element;
  return typeof text === 'string' && text ? text : undefined;
};

/**
 * What a schema says about the element or attribute with this name. The last declaration on a level counts; deeper ones
 * while there is none.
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
