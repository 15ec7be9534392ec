import {
  isAnySignExtension,
  isFileArchived,
  isFileEncrypted,
  isSignatureExtension,
  isXmlExtension,
} from '../../../shared/files/extensions';
import { decidingSigner, signatureVerdict } from '../signatureVerdict';
import type { ReverseNode } from './reverseNode';

/** Includes the dot; undefined for a name without one. */
const extensionOf = ({ name }: ReverseNode): string | undefined => /\.[^.]*$/.exec(name)?.[0];

/** Files on this level can be extracted only in a new tab. */
const DEEPEST_LEVEL = 3;

/** Whether something can be extracted from the file: a signed document, a decrypted file, or the files of an archive. */
export function canExpandReverseNode(node: ReverseNode): boolean {
  if (node.level >= DEEPEST_LEVEL) return false;
  const extension = extensionOf(node);
  if (isFileEncrypted(extension) || isFileArchived(extension)) return true;
  const [first] = node.signProps;
  return (
    isAnySignExtension(extension) &&
    !isXmlExtension(extension) &&
    first !== undefined &&
    !first.verifyError &&
    !first.isNotSigned &&
    // A detached signature holds no document.
    !first.isDetached
  );
}

export interface NodeStatus {
  readonly status: 'good' | 'bad' | 'warning' | 'done' | 'working';
  readonly text: string;
  /** Why a signature is not valid, or why a step has failed. */
  readonly reason?: string;
}

const working = (text: string): NodeStatus => ({ status: 'working', text });
const FAILED: NodeStatus = { status: 'bad', text: 'Ошибка' };

/** Status that the tree shows beside a file; undefined if there is nothing to show. */
export function reverseNodeStatus(node: ReverseNode): NodeStatus | undefined {
  if (node.removeSign === false) return working('Снятие подписи');
  const extension = extensionOf(node);
  if (isAnySignExtension(extension)) return signatureStatus(node, isSignatureExtension(extension));
  if (node.error) return { ...FAILED, reason: node.reason };
  if (node.encryptStatus) return { status: 'done', text: 'Расшифрован' };
  if (node.unzipStatus) return { status: 'done', text: 'Разархивирован' };
  if (node.encryptStatus === false) return working('Расшифрование');
  return node.unzipStatus === false ? working('Разархивирование') : undefined;
}

function signatureStatus({ signProps }: ReverseNode, isAlwaysSigned: boolean): NodeStatus | undefined {
  const [first] = signProps;
  if (!first) return working('Проверка подписи');
  if (first.isNotSigned) {
    return isAlwaysSigned ? { ...FAILED, reason: 'В файле нет ни одной подписи' } : undefined;
  }
  const reason = decidingSigner(signProps)?.reason;
  switch (signatureVerdict(signProps)) {
    case 'valid':
      return { status: 'good', text: 'Подпись действительна' };
    case 'awaited':
      return working('Проверка подписи');
    case 'unverified':
    case 'failed':
      return { ...FAILED, reason };
    case 'unknown':
      return { status: 'warning', text: 'Подпись не проверена', reason };
    default:
      return { status: 'bad', text: 'Подпись недействительна', reason };
  }
}
