import { isFileEncrypted, isSignatureExtension } from '../../../shared/extensions';
import { canExpandReverseNode } from './nodeStatus';
import { allNodes, type Nodes, type ReverseNode } from './reverseNode';

export const extensionOf = (path: string): string => /\.[^./\\]*$/.exec(path)?.[0] ?? '';
export const withoutExtension = (path: string): string =>
  path.slice(0, path.length - extensionOf(path).length);

/** Which document an encrypted file holds, or a signature of: "договор.pdf" for "договор.pdf.enc" and "договор.pdf.sig.enc". */
export function encryptedDocument(path: string): string | undefined {
  if (!isFileEncrypted(extensionOf(path))) return undefined;
  const inside = withoutExtension(path);
  return isSignatureExtension(extensionOf(inside)) ? withoutExtension(inside) : inside;
}

const documentsIn = (ids: readonly string[]): ReadonlySet<string> =>
  new Set(ids.flatMap((id) => encryptedDocument(id) ?? []));

/**
 * The files, and with each encrypted one those that hold its document or signatures of that. What is in them must lie side by side and be
 * of one time, since a signature is checked against the document beside it.
 */
export function withRelatives(nodes: Nodes, ids: readonly string[]): readonly string[] {
  const documents = documentsIn(ids);
  if (documents.size === 0) return ids;
  const relatives = allNodes(nodes).filter(({ id }) => documents.has(encryptedDocument(id) ?? ''));
  return [...new Set([...ids, ...relatives.map(({ id }) => id)])];
}

/** Nothing is taken out twice. */
const isReady = (node: ReverseNode): boolean =>
  canExpandReverseNode(node) && !node.blockProcess && node.children.length === 0;

/** Those of the files that can be opened now, with their relatives. While one of these is being opened, the others wait. */
export function readyWithRelatives(nodes: Nodes, ids: readonly string[]): readonly string[] {
  const wanted = new Set(ids);
  const all = allNodes(nodes);
  const underWay = documentsIn(all.filter(({ blockProcess }) => blockProcess).map(({ id }) => id));
  const ready = all.filter((node) => wanted.has(node.id) && isReady(node)).map(({ id }) => id);
  return withRelatives(
    nodes,
    ready.filter((id) => !underWay.has(encryptedDocument(id) ?? '')),
  );
}

/** What has been added while its relatives were being opened. */
export function lateRelatives(nodes: Nodes, opened: readonly string[]): readonly string[] {
  const known = new Set(opened);
  const late = new Set(withRelatives(nodes, opened).filter((id) => !known.has(id)));
  return allNodes(nodes)
    .filter((node) => late.has(node.id) && isReady(node) && !node.error)
    .map(({ id }) => id);
}
