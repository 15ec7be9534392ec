import { randomUUID } from 'node:crypto';
import { cleanFileName } from '../../../files';
import { ApiFailure, WrongOrder } from '../../ApiFailure';
import { asList, asRecord, asText, type Parameters } from '../../askParameters';

export const PARAMETERS = 'signAndEncrypt.parameters';

/** A file as its service names it. */
export interface ApiFileRef {
  /** Tells it from the others of the order, whatever ids the service gives them. */
  readonly id: string;
  /** Goes back to the service as it came. */
  readonly givenId: unknown;
  /** As a file can be called, and the user can read it. */
  readonly name: string;
  readonly url: string;
  /** The document of a detached signature. */
  readonly urlDetached: string;
}

export interface Order {
  readonly operations: readonly unknown[];
  readonly isVerification: boolean;
  readonly files: readonly ApiFileRef[];
  /** Its entries are the files, when there are no others. */
  readonly archive?: ApiFileRef;
  readonly isArchiveAlone: boolean;
  readonly extra: Readonly<Record<string, unknown>>;
  readonly uploader: string;
  readonly localResultParams: Readonly<Record<string, unknown>>;
}

const refuse = (message: string) => new ApiFailure(PARAMETERS, message);

export function readOrder({ result }: Parameters): Order {
  const { operation, props: given } = asRecord(result);
  const operations = asList(operation);
  validateOperations(operations);
  const isVerification = operations.includes('VERIFYSIGN');
  const props = asRecord(given);
  if (Object.keys(props).length === 0) {
    throw explained('Параметр "props" не должен быть пустым', 'Property "props" must not be empty');
  }
  const files = asList(props.files).map(asFileRef);
  if (files.length === 0 && !props.archive) {
    throw explained(
      'Параметр "files" не должен быть пустым (файлы для операции не предоставляются)',
      'Property "files" must not be empty (Files for operation are not provided)',
    );
  }
  if (files.length === 0 && isVerification) {
    throw explained(
      'Обработка Архива ещё не реализована для обратных операций',
      'Archive processing is still not implemented for reverse operations',
    );
  }
  return {
    operations,
    isVerification,
    files,
    ...(files.length === 0 && { archive: asFileRef(props.archive) }),
    isArchiveAlone: props.files === undefined && Boolean(props.archive),
    extra: asRecord(props.extra),
    uploader: asText(props.uploader),
    localResultParams: asRecord(props.localResultParams),
  };
}

export function asFileRef(given: unknown): ApiFileRef {
  const { id, name, url, urlDetached } = asRecord(given);
  return {
    id: randomUUID(),
    givenId: id,
    name: cleanFileName(asText(name) || 'document'),
    url: asText(url),
    urlDetached: asText(urlDetached),
  };
}

function validateOperations(operations: readonly unknown[]): void {
  const hasAny = (...words: string[]) => words.some((word) => operations.includes(word));
  if (operations.length === 0) throw refuse('Property "operation" must not be empty');
  if (operations.length > 3 || (hasAny('VERIFYSIGN') && operations.length > 1)) {
    throw refuse('Wrong parameters "operation"');
  }
  if (hasAny('SIGN', 'ARCHIVE', 'ENCRYPT') && hasAny('UNSIGN', 'UNZIP', 'DECRYPT')) {
    throw refuse('"operation" includes Invalid value for concurrent parameters ');
  }
}

/** The user reads in his own language what the service hears. */
export const explained = (explanation: string, message: string): ApiFailure =>
  new WrongOrder(PARAMETERS, message, explanation);
