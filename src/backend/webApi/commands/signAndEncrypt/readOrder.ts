import { randomUUID } from 'node:crypto';
import { cleanFileName } from '../../../files';
import { ApiFailure, InvalidParameters } from '../../ApiFailure';
import { asList, asRecord, asText, type Parameters } from '../../askParameters';

export const PARAMETERS_METHOD = 'signAndEncrypt.parameters';

/** A file as the command specifies it. */
export interface ApiFileRef {
  /** A unique id made by this program, because the ids of services may repeat. */
  readonly id: string;
  /** The service's own id, which is returned unchanged. */
  readonly givenId: unknown;
  /** The name without characters that are forbidden or invisible in file names. */
  readonly name: string;
  readonly url: string;
  /** URL of the signed document, if `url` is a detached signature. */
  readonly urlDetached: string;
}

export interface Order {
  readonly operations: readonly unknown[];
  readonly isVerification: boolean;
  readonly files: readonly ApiFileRef[];
  /** A ZIP file with the documents, used if `files` is empty. */
  readonly archive?: ApiFileRef;
  readonly isArchiveAlone: boolean;
  readonly extra: Readonly<Record<string, unknown>>;
  readonly uploader: string;
  readonly localResultParams: Readonly<Record<string, unknown>>;
}

const refuse = (message: string) => new ApiFailure(PARAMETERS_METHOD, message);

export function readOrder({ result }: Parameters): Order {
  const { operation, props: given } = asRecord(result);
  const operations = asList(operation);
  validateOperations(operations);
  const isVerification = operations.includes('VERIFYSIGN');
  const props = asRecord(given);
  if (Object.keys(props).length === 0) {
    throw invalidParameters('Параметр "props" не должен быть пустым', 'Property "props" must not be empty');
  }
  const files = asList(props.files).map(asFileRef);
  if (files.length === 0 && !props.archive) {
    throw invalidParameters(
      'Параметр "files" не должен быть пустым (файлы для операции не предоставляются)',
      'Property "files" must not be empty (Files for operation are not provided)',
    );
  }
  if (files.length === 0 && isVerification) {
    throw invalidParameters(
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

/** Creates an error with an explanation for the user and a message for the service. */
export const invalidParameters = (explanation: string, message: string): ApiFailure =>
  new InvalidParameters(PARAMETERS_METHOD, message, explanation);
