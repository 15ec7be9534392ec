import { fieldValue, splitEntity, structuredField } from '../../../../platform/mail/mime/fields';
import { wholeOf } from '../../../../platform/mail/mime/LetterSource';
import { letterSource } from '../letters/letterSource';
import { throwIfServerUnreachable } from './throwIfServerUnreachable';

/** What a letter says of who has sent it (RFC 3834), and when. */
export interface AutomaticMarks {
  /** A machine has: to answer it, or to pass it on, could go on for ever. */
  readonly isAutomatic: boolean;
  /** It went to many, or nobody waits for an answer. */
  readonly isBulk: boolean;
  /** As it stands there; empty when it does not say. */
  readonly date: string;
}

export async function readMarks(previewId: number): Promise<AutomaticMarks> {
  const source = await letterSource(previewId);
  if (!source) {
    await throwIfServerUnreachable(previewId);
    throw new Error('Письма нет ни на этом устройстве, ни на сервере');
  }
  const entity = await splitEntity(await wholeOf(source));
  const said = (name: string): string => structuredField(entity, name).value.toLowerCase();
  return {
    isAutomatic: !['', 'no'].includes(said('auto-submitted')) || said('content-type') === 'multipart/report',
    isBulk:
      ['bulk', 'list', 'junk'].includes(said('precedence')) ||
      fieldValue(entity.fields, 'list-id') !== '' ||
      fieldValue(entity.fields, 'return-path') === '<>',
    date: fieldValue(entity.fields, 'date'),
  };
}
