/** A match on a level wins over any deeper one. */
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
 * The value of the attribute `name` in a parsed XML document (attributes under "$").
 * Among the elements of one record the last one with the attribute wins; deeper ones count while none was found.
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
