import type { RowSignProps } from '../../../types/documents';

/** A file in the tree of a verifying tab. `children` are the files extracted from it. */
export interface ReverseNode {
  readonly id: string;
  readonly name: string;
  /** Whether `children` are shown. Set when extraction starts. */
  readonly state: { readonly expanded: boolean };
  readonly children: readonly ReverseNode[];
  readonly signProps: readonly RowSignProps[];
  readonly level: number;
  /** Id of the top-level file of the branch. */
  readonly firstLevelId: string;
  /**
   * Progress of decryption: false while it runs, true when it has ended. The next two fields are the same for unpacking and for
   * removing the signature.
   */
  readonly encryptStatus?: boolean;
  readonly unzipStatus?: boolean;
  readonly removeSign?: boolean;
  /** The last step has failed. */
  readonly error?: boolean;
  /** Why the last step has failed, in one sentence for the user. */
  readonly reason?: string;
  /** A step is running, so no other one can start. */
  readonly blockProcess?: boolean;
}

export type Nodes = readonly ReverseNode[];

export const allNodes = (nodes: Nodes): ReverseNode[] =>
  nodes.flatMap((node) => [node, ...allNodes(node.children)]);

/** Changes many nodes in one pass. Branches without changes stay the same objects. */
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

/** Changes a single node, even if several have this id. Branches without changes stay the same objects. */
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
