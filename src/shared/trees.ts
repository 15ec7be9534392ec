/** Prefers a match on one level to any deeper one. */
export function findNodeInTree<T extends { readonly id: unknown; readonly children?: readonly T[] }>(
  nodes: readonly T[] | undefined,
  id: T['id'],
): T | undefined {
  const found = nodes?.find((node) => node.id === id);
  if (found) return found;
  for (const node of nodes ?? []) {
    const deeper = findNodeInTree(node.children, id);
    if (deeper) return deeper;
  }
  return undefined;
}

/**
 * Returns the value of the attribute `name` in a parsed XML document (attributes are under "$"). On each level, the last element
 * with the attribute wins. Deeper elements count only if none was found before.
 */
export function findXMLObjectKeyValue(name: string, tree: object): string | undefined {
  let found: string | undefined;
  for (const element of Object.values(tree) as unknown[]) {
    if (typeof element !== 'object' || element === null) continue;
    const { $: attributes = {} } = element as { readonly $?: Readonly<Record<string, string>> };
    if (Object.hasOwn(attributes, name) && attributes[name]) found = attributes[name];
    else found ??= findXMLObjectKeyValue(name, element);
  }
  return found;
}
