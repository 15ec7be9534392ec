import type { RowSignProps } from '../../../types/documents';

/** A file on a tab that verifies and decrypts, with what was taken out of it. */
export interface ReverseNode {
  readonly id: string;
  readonly name: string;
  /** True once something was or is being taken out. */
  readonly state: { readonly expanded: boolean };
  readonly children: readonly ReverseNode[];
  readonly signProps: readonly RowSignProps[];
  readonly level: number;
  /** The id of the node at the head of the branch. */
  readonly firstLevelId: string;
  /** Each of these is false while the step runs and true when it has ended. */
  readonly encryptStatus?: boolean;
  readonly unzipStatus?: boolean;
  readonly removeSign?: boolean;
  /** The last step has failed. */
  readonly error?: boolean;
  /** Why, in one sentence for the user. */
  readonly reason?: string;
  /** Opening the node begins no step. */
  readonly blockProcess?: boolean;
}

export type Nodes = readonly ReverseNode[];

export const allNodes = (nodes: Nodes): ReverseNode[] =>
  nodes.flatMap((node) => [node, ...allNodes(node.children)]);

/** Changes many nodes in one walk; what does not lie on the way to one of them stays the same object. */
export function changeNodes(
  nodes: Nodes,
  changes: ReadonlyMap<string, (node: ReverseNode) => ReverseNode>,
): Nodes {
  let isSame = true;
  const changed = nodes.map((node) => {
    const children = node.children.length > 0 ? changeNodes(node.children, changes) : node.children;
    const walked = children === node.children ? node : { ...node, children };
    const next = changes.get(node.id)?.(walked) ?? walked;
    isSame &&= next === node;
    return next;
  });
  return isSame ? nodes : changed;
}

/** A match on a level wins over any deeper one; nothing that does not lie on the way to it is copied. */
export function changeNode(nodes: Nodes, id: string, change: (node: ReverseNode) => ReverseNode): Nodes {
  const place = nodes.findIndex((node) => node.id === id);
  if (place !== -1) return nodes.map((node, index) => (index === place ? change(node) : node));
  for (const [index, node] of nodes.entries()) {
    if (node.children.length === 0) continue;
    const children = changeNode(node.children, id, change);
    if (children !== node.children) {
      return nodes.map((other, place) => (place === index ? { ...node, children } : other));
    }
  }
  return nodes;
}
